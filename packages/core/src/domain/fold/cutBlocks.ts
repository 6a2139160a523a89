import type { PersistedEvent } from '@qd/contracts/events.ts';
import { isAutoResumeMessage } from '../notices/autoResume.ts';
import type { SessionEvent } from '../events/sessionEvent.ts';
import { isTurnEndStatus } from '../events/turnEnd.ts';

/** What an agent may send of a turn before the service reports its start. */
const TURN_LEAD_EVENT_TYPES = new Set(['tool', 'thinking', 'plan', 'step']);

/** Events of one turn that follow each other. */
export interface Cut {
  /** The first seq of the turn, which names it. */
  readonly turnSeq: number;
  readonly events: readonly PersistedEvent[];
}

/** How things stand where cutting begins. */
export interface CutStart {
  turnSeq: number;
  isTurnOpen: boolean;
  /** The turn's start was reported. */
  hasTurn: boolean;
}

/** How many events of a long turn make a block: each event folds one anew. */
const BLOCK_EVENTS = 64;

/**
 * Cuts events into turns, and long turns into blocks. A cut depends only on the events before it, so
 * later events move none but those of a turn whose start is reported late.
 */
export function cutBlocks(
  events: readonly PersistedEvent[],
  blockEvents = BLOCK_EVENTS,
  start: CutStart = { turnSeq: events[0]?.seq ?? 0, isTurnOpen: false, hasTurn: false },
): Cut[] {
  const cuts: Cut[] = [];
  let { turnSeq, isTurnOpen, hasTurn } = start;
  let block: PersistedEvent[] = [];

  for (const event of events as readonly SessionEvent[]) {
    const status = event.type === 'status' ? event.payload?.status : undefined;
    const isTurnStart = status === 'turn_started' && !isTurnOpen;
    // What belongs to the new turn stands in one block with its start.
    while (
      isTurnStart &&
      cuts.at(-1)?.turnSeq === turnSeq &&
      (!hasTurn || leadStart(block) === 0)
    ) {
      block = [...(cuts.pop()?.events ?? []), ...block];
    }

    if (block.length > 0 && startsTurn(event, isTurnOpen, hasTurn)) {
      const lead = isTurnStart ? block.splice(trailingTurnSplit(block)) : [];
      cuts.push({ turnSeq, events: block });
      block = lead;
      turnSeq = (lead[0] ?? event).seq;
      hasTurn = false;
    } else if (block.length >= blockEvents && !isTurnStart) {
      cuts.push({ turnSeq, events: block });
      block = [];
    }
    block.push(event);

    if (status === 'turn_started') {
      isTurnOpen = true;
      hasTurn = true;
    } else if (isTurnEndStatus(status)) {
      isTurnOpen = false;
    }
  }

  if (block.length > 0) cuts.push({ turnSeq, events: block });
  return cuts;
}

function startsTurn(event: SessionEvent, isTurnOpen: boolean, hasTurn: boolean): boolean {
  if (event.type === 'status') return hasTurn && event.payload?.status === 'turn_started';
  if (event.type !== 'message' || event.payload?.role !== 'user') return false;
  return !isTurnOpen && !isAutoResumeMessage(event.payload);
}

/** Where the events begin that may belong to a turn whose start follows. */
function leadStart(block: readonly PersistedEvent[]): number {
  return block.findLastIndex(({ type }) => !TURN_LEAD_EVENT_TYPES.has(type)) + 1;
}

/**
 * Where the events of a new turn begin that came before its start: after the end of the turn before
 * it. The block's length when there are none.
 */
function trailingTurnSplit(block: readonly PersistedEvent[]): number {
  const lead = leadStart(block);
  const before = block[lead - 1] as SessionEvent | undefined;
  const followsTurnEnd = before?.type === 'status' && isTurnEndStatus(before.payload?.status);
  const hasMoreThanSteps = block.slice(lead).some(({ type }) => type !== 'step');
  return followsTurnEnd && hasMoreThanSteps ? lead : block.length;
}
