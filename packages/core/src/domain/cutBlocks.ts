import type { PersistedEvent } from '@qd/contracts/events.ts';
import { isAutoResumeMessage } from './autoResume.ts';
import type { SessionEvent } from './sessionEvent.ts';
import { isTurnEndStatus } from './turnEnd.ts';

/** What an agent may send of a turn before the service reports its start. */
const TURN_LEAD_EVENT_TYPES = new Set(['tool', 'thinking', 'plan', 'step']);

/**
 * Cuts events into blocks of about one turn each. A cut depends only on the events before it, so
 * later events move no cut but may add one to the last block.
 */
export function cutBlocks(
  events: readonly PersistedEvent[],
  isTurnOpenBefore: boolean,
): PersistedEvent[][] {
  const blocks: PersistedEvent[][] = [];
  let block: PersistedEvent[] = [];
  let isTurnOpen = isTurnOpenBefore;
  let hasTurn = false;

  for (const event of events as readonly SessionEvent[]) {
    if (block.length > 0 && startsBlock(event, isTurnOpen, hasTurn)) {
      const isNewTurn = event.type === 'status' && !isTurnOpen;
      const lead = isNewTurn ? block.splice(trailingTurnSplit(block)) : [];
      blocks.push(block);
      block = lead;
      hasTurn = false;
    }
    block.push(event);

    const status = event.type === 'status' ? event.payload?.status : undefined;
    if (status === 'turn_started') {
      isTurnOpen = true;
      hasTurn = true;
    } else if (isTurnEndStatus(status)) {
      isTurnOpen = false;
    }
  }

  if (block.length > 0) blocks.push(block);
  return blocks;
}

function startsBlock(event: SessionEvent, isTurnOpen: boolean, hasTurn: boolean): boolean {
  if (event.type === 'status') return hasTurn && event.payload?.status === 'turn_started';
  if (event.type !== 'message' || event.payload?.role !== 'user') return false;
  return !isTurnOpen && !isAutoResumeMessage(event.payload);
}

/**
 * Where the events of a new turn begin that came before its start: after the end of the turn before
 * it. The block's length when there are none.
 */
function trailingTurnSplit(block: readonly PersistedEvent[]): number {
  const lead = block.findLastIndex(({ type }) => !TURN_LEAD_EVENT_TYPES.has(type)) + 1;
  const before = block[lead - 1] as SessionEvent | undefined;
  const followsTurnEnd = before?.type === 'status' && isTurnEndStatus(before.payload?.status);
  const hasMoreThanSteps = block.slice(lead).some(({ type }) => type !== 'step');
  return followsTurnEnd && hasMoreThanSteps ? lead : block.length;
}
