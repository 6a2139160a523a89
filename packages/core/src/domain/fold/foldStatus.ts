/*
 * Turns one status event into timeline items on a block's draft. What earlier events left behind
 * comes from `carry`, such as the open turn, its text and its files. What later events change
 * comes from the index, such as a turn's end or an undone move, so the index has to take in the
 * events first. A turn's start sets up `carry`, its result reads it, and its end clears it, unless
 * a newer message steered the turn.
 */
import { addNotice, type BlockDraft } from './blockDraft.ts';
import { egressGuardText } from '../notices/egressGuard.ts';
import { desktopControlEndedText, modelSwitchItem, stopNotice } from '../notices/notices.ts';
import { extractPrLinks } from '../agent-text/prLinks.ts';
import { regroupNote, regroupNoticeText } from '../notices/regroup.ts';
import type { SessionEvent, StatusPayload } from '../events/sessionEvent.ts';
import { timerEventText, timerEventTone } from '../timers/sessionTimers.ts';
import { parseTimeMs } from '../../time.ts';
import type { TimelineItem, TurnItem } from './timelineItem.ts';
import { isSteeredStop, isTurnEndStatus, turnEndOf } from '../events/turnEnd.ts';

/** What an agent may show of a turn before the service reports its start. */
const TURN_LEAD_KINDS = new Set<TimelineItem['kind']>(['tool', 'thinking', 'plan']);

/**
 * The steps after the switch run for every status, so the cases leave with `break`, not `return`.
 * Their order matters: the result needs the text and files that `endTurn` clears, and the stop
 * notice needs `carry` as it was before this status.
 */
export function addStatus(draft: BlockDraft, event: SessionEvent, status: StatusPayload): void {
  switch (status.status) {
    case 'turn_started':
      startTurn(draft, event);
      break;
    case 'turn_completed':
      addResult(draft, event, status);
      break;
    case 'schedule_draft':
      addSchedule(draft, event.seq, status);
      break;
    case 'timer_event':
      addTimerEvent(draft, event.seq, status);
      break;
    case 'egress_guard': {
      if (!status.egress_guard) break;
      const msg = egressGuardText(status.egress_guard);
      addNotice(draft, event.seq, { tone: 'warning', icon: 'info', text: msg.zh, msg });
      break;
    }
    case 'desktop_control_ended': {
      if (!status.desktop_control) break;
      const msg = desktopControlEndedText(status.desktop_control.duration_seconds);
      addNotice(draft, event.seq, { tone: 'info', icon: 'mouse', text: msg.zh, msg });
      break;
    }
    case 'session_regrouped': {
      const regroup = regroupNote(status.regroup);
      // The undo comes later than the move, so only the index can tell of it. `indexStatus` marks
      // the move's block as changed when the undo arrives.
      if (!regroup || draft.context.index.regroupUndone.has(event.seq)) break;
      const msg = regroupNoticeText(regroup);
      addNotice(draft, event.seq, { tone: 'info', icon: 'folder', text: msg.zh, msg, regroup });
      break;
    }
    case 'model_switched':
      if (!status.model_switch?.to) break;
      draft.items.push({
        kind: 'mswitch',
        key: `s${event.seq}`,
        ...modelSwitchItem(status.model_switch),
      });
      break;
    default:
      break;
  }

  addStopNotice(draft, event.seq, status);
  if (isTurnEndStatus(status.status)) endTurn(draft, status);
}

function startTurn(draft: BlockDraft, event: SessionEvent): void {
  const { items, carry } = draft;
  // A turn that goes on with the work of a steered one counts from that one's start.
  const at = carry.steerFrom ?? event.created_at;
  const continued = carry.steerFrom === undefined ? undefined : true;

  // In an open turn the new one goes to the end. Otherwise it goes ahead of the tools, thinking
  // and plans at the end of the list: after a result, a thought and a tool, the last other item is
  // at 0, so the turn goes in at 1. If there are only such items, -1 + 1 puts it first.
  const turnIdx = carry.turnOpen
    ? items.length
    : items.findLastIndex(({ kind }) => !TURN_LEAD_KINDS.has(kind)) + 1;
  const turn: TurnItem = { kind: 'turn', key: `tn${event.seq}`, at, continued };
  // The end is filed under the seq of the turn's start, so the item is complete here and `endTurn`
  // need not touch it.
  const end = draft.context.index.turnEnds.get(event.seq);
  items.splice(turnIdx, 0, end ? endedTurn(turn, end.at, end.status) : turn);

  carry.turnStartAt = parseTimeMs(at);
  carry.turnOpen = true;
  carry.turnEnded = false;
  carry.upgradeNoticed = false;
  // Used up here, or the next turn would count as continued too.
  carry.steerFrom = undefined;
  carry.lastTurn = { seq: event.seq, at, continued };
}

/**
 * The service's duration shows only for a completed turn that continues no other, since a
 * continued turn starts at an earlier turn's `at`.
 */
function endedTurn(turn: TurnItem, at: string, status: StatusPayload): TurnItem {
  const isMeasured = status.status === 'turn_completed' && !turn.continued;
  return {
    ...turn,
    endAt: at,
    end: turnEndOf(status),
    durationMs: isMeasured ? status.timing?.duration_ms : undefined,
    sources: status.sources?.length ? status.sources : undefined,
  };
}

function endTurn(draft: BlockDraft, status: StatusPayload): void {
  const { carry } = draft;
  carry.turnOpen = false;
  carry.turnEnded = true;
  // A steered turn keeps its text and files for the result of the turn that goes on with it. Its
  // `at` may itself come from an earlier steered turn, so a chain of them still counts from the
  // first start.
  if (isSteeredStop(status)) {
    carry.steerFrom = carry.lastTurn?.at;
  } else {
    carry.turnText = [];
    carry.turnFiles = new Set();
  }
}

function addResult({ items, carry }: BlockDraft, event: SessionEvent, status: StatusPayload): void {
  // For a continued turn the reported time is passed over, and the time since the carried start
  // counts.
  const measuredMs = carry.lastTurn?.continued ? undefined : status.timing?.duration_ms;
  items.push({
    kind: 'result',
    key: `s${event.seq}`,
    turn: status.turn,
    prLinks: extractPrLinks(carry.turnText.join('\n')),
    files: [...carry.turnFiles],
    usage: status.usage,
    branch: status.git_branch || undefined,
    durationMs: measuredMs ?? elapsedMs(carry.turnStartAt, parseTimeMs(event.created_at)),
  });
}

/**
 * Undefined when a time is missing or the end is not after the start, so the result is never zero
 * or negative.
 */
function elapsedMs(startAt: number | undefined, endAt: number | undefined): number | undefined {
  if (startAt === undefined || endAt === undefined || endAt <= startAt) return undefined;
  return endAt - startAt;
}

function addSchedule(
  { context: { index }, items }: BlockDraft,
  seq: number,
  status: StatusPayload,
): void {
  const draft = status.schedule_draft;
  if (!draft?.task_id) return;
  const key = `sch-${draft.task_id}`;
  // Updates and deletion belong to the first draft of a task. A task `t` drafted at seqs 3 and 7
  // gives the keys `sch-t` and `sch-t~7`, the second with revision 0.
  if (index.scheduleDraft.get(draft.task_id) !== seq) {
    items.push({ kind: 'schedule', key: `${key}~${seq}`, draft, revision: 0 });
    return;
  }
  const { revision = 0, lastUpdate } = index.scheduleRev.get(draft.task_id) ?? {};
  const deleted = index.scheduleDeleted.get(draft.task_id);
  items.push({ kind: 'schedule', key, draft, revision, lastUpdate, deleted });
}

function addTimerEvent(draft: BlockDraft, seq: number, status: StatusPayload): void {
  const event = status.timer_event;
  if (!event) return;
  // A newer event of the same timer takes the renewal away from this one; `indexStatus` marks the
  // older block for that.
  const isLatest = draft.context.index.timerLatest.get(event.task_id) === seq;
  const msg = timerEventText(event);
  addNotice(draft, seq, {
    tone: timerEventTone(event),
    text: msg.zh,
    msg,
    timer: {
      taskId: event.task_id,
      action: event.action,
      renewable: isLatest && event.action === 'expiring' ? true : undefined,
    },
  });
}

function addStopNotice(draft: BlockDraft, seq: number, status: StatusPayload): void {
  const notice = stopNotice(status, draft.carry);
  if (!notice) return;
  addNotice(draft, seq, notice);
  // Holds until the next `startTurn` resets it.
  if (notice.rn === 'upgraded') draft.carry.upgradeNoticed = true;
}
