/*
 * Turns persisted session events into notifications for the user of the session's workspace. The
 * subscription first drops notices and sessions that aren't its concern. What is left goes through
 * `newsOf`, which picks no titles, one set or two, and `detailOf`, which finds the words to show
 * with them. Nothing is remembered between events: what depends on the past, such as a permission
 * given for the session, is read from the log.
 */
import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { PersistedEvent, TurnEndStatus } from '@qd/contracts/events.ts';
import { notify, type News } from '../notifications.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import { endsTurn } from './events.ts';
import { allowsForSession, isStatus, lastUserMessage, realEnd } from './history.ts';
import { SCHEDULE_ID_PREFIX } from './schedules.ts';

type Titles = Pick<News, 'kind' | 'title' | 'title_en'>;

const ENDS: Record<TurnEndStatus, Titles | undefined> = {
  turn_completed: { kind: 'session_completed', title: '任务完成', title_en: 'Task completed' },
  // Nobody is told what they did themselves.
  turn_stopped: undefined,
  run_failed: { kind: 'session_failed', title: '任务失败', title_en: 'Task failed' },
  run_interrupted: {
    kind: 'session_interrupted',
    title: '任务中断',
    title_en: 'Task interrupted',
  },
};
const APPROVAL: Titles = { kind: 'approval', title: '等待批准', title_en: 'Approval needed' };
const QUESTION: Titles = { kind: 'question', title: '需要补充信息', title_en: 'Input needed' };
const TAKEOVER: Titles = {
  kind: 'takeover_required',
  title: '需要手动处理',
  title_en: 'Action needed',
};

/** Tells the user when a chat is done or waits. Returns the end of that. */
export function tellOfSessions(state: ServiceState): () => void {
  return state.subscribe((notice) => {
    if (notice.kind !== 'session' || notice.delivery.stream !== 'persisted') return;
    const { log, delivery } = notice;
    const { session_id, workspace_id = '', project_id, spawned, title = '' } = log.session;
    const user_id = state.workspaces.get(workspace_id)?.user_id;
    // A chat that another one started reports to that one.
    if (!user_id || spawned) return;

    for (const titles of newsOf(delivery.event, log)) {
      // Empty parts drop out, so no separator is left hanging. A chat titled "Shop" that asks
      // "Which port?" is summed up as "Shop: Which port?", and the end of its turn as "Shop"
      // alone.
      const summary = [title, detailOf(delivery.event)].filter(Boolean);
      notify(state, {
        ...titles,
        user_id,
        workspace_id,
        project_id,
        ref: `session:${session_id}`,
        summary: summary.join('：'),
        summary_en: summary.join(': '),
        seq: delivery.event.seq,
      });
    }
  });
}

function newsOf(event: PersistedEvent, { events }: SessionLog): Titles[] {
  if (event.type === 'approval') {
    const { kind, tool, action } = event.payload as ApprovalPayload;
    if (kind === 'question') return [QUESTION];
    // Clients of all ages are told: older ones know the first kind alone.
    if (kind === 'desktop_help') return [{ ...TAKEOVER, kind: 'approval' }, TAKEOVER];
    // A tool that the session already allows needs no answer from the user. A request with an
    // `action` is told in any case, as the log isn't consulted for it.
    const isAllowed = kind === 'permission' && !action && allowsForSession(events, tool);
    return isAllowed ? [] : [APPROVAL];
  }
  // What a scheduled task did is told as that task's own news.
  if (!isStatus(event) || !endsTurn(event.payload) || isScheduled(events)) return [];
  // `realEnd` decides from the log which end counts, so the title may differ from what the event's
  // own status would give.
  const end = ENDS[realEnd(event.payload.status, events)];
  return end ? [end] : [];
}

function isScheduled(events: readonly PersistedEvent[]): boolean {
  return lastUserMessage(events)?.clientMsgId?.startsWith(SCHEDULE_ID_PREFIX) ?? false;
}

function detailOf({ type, payload }: PersistedEvent): string | undefined {
  if (type !== 'approval') return undefined;
  const { question, questions, detail } = payload as ApprovalPayload;
  // An empty string stops this search as well, since `??` skips only null and undefined; the
  // caller then filters it out.
  return question ?? questions?.[0]?.question ?? detail;
}
