import { isRecord } from '@qd/core/json.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import type { AppServices } from '#app/appServices.ts';
import { translate } from '#kit/text/language.ts';
import { HandoffError, waitHandoffOutcome, type Handoff } from '../handoffOutcome.ts';
import { isProjectLocalOnly } from '../isProjectLocalOnly.ts';
import { quitTexts } from './quitTexts.ts';

const HANDOFF_TIMEOUT_MS = 300_000;

/** What moving a task needs of the app. */
export interface QuitMoveDeps {
  helper: Pick<HelperPort, 'request' | 'onEvent'>;
  title: (sessionId: string) => string | undefined;
  /** Its project can't go along: the cloud has no copy. */
  isLocalOnly: (sessionId: string) => Promise<boolean>;
  stopTurn: (sessionId: string) => Promise<unknown>;
  /** Has the agent go on. The same message id never does so twice. */
  sendContinue: (sessionId: string, messageId: string) => Promise<unknown>;
}

/**
 * How far a task has come. A second attempt begins there.
 *
 *   stopping → stopped → started → moved → done
 */
interface TaskProgress {
  step: 'stopping' | 'stopped' | 'started' | 'moved' | 'done';
  messageId: string;
  /** The moves that the task had behind it. Null: nobody knows. */
  earlierIds?: readonly string[] | null;
}

/** Of one dialog, by session. */
export type MoveProgress = Map<string, TaskProgress>;

export function quitMoveDeps(
  { stores, api }: Pick<AppServices, 'stores' | 'api'>,
  helper: HelperPort,
): QuitMoveDeps {
  const known = (id: string) => selectSession(id)(stores.sessions.getState());
  return {
    helper,
    title: (id) => known(id)?.title,
    async isLocalOnly(session_id) {
      const session = known(session_id) ?? (await api.call('session.GetSession', { session_id }));
      return session.project_id ? isProjectLocalOnly(api, session.project_id) : false;
    },
    stopTurn: (session_id) => api.call('session.StopTurn', { session_id, scope: 'turn' }),
    sendContinue: (session_id, clientMsgId) =>
      api.call(
        'session.SendMessage',
        { session_id, clientMsgId, text: translate(quitTexts.goOn) },
        { idempotencyKey: clientMsgId },
      ),
  };
}

/**
 * Has the tasks go on in the cloud, one after another. Fails with what stopped the first one that
 * couldn't, and can be called again with the same progress.
 */
export async function moveLocalTasksToCloud(
  deps: QuitMoveDeps,
  sessionIds: readonly string[],
  progress: MoveProgress,
): Promise<void> {
  // Nothing is stopped for a move that can't be.
  for (const id of sessionIds) {
    if (!progress.has(id) && (await deps.isLocalOnly(id))) {
      throw new HandoffError('只在本机的项目', 'PROJECT_LOCAL_ONLY');
    }
  }
  for (const id of sessionIds) {
    const task = await stopTask(deps, id, progress);
    if (!task || task.step === 'done') continue;
    if (task.step !== 'moved') await moveTask(deps, id, task);
    task.step = 'moved';
    await deps.sendContinue(id, task.messageId);
    task.step = 'done';
  }
}

/** Has the tasks go on that were stopped for a move that failed. */
export async function continueStoppedTasks(
  { helper, sendContinue }: QuitMoveDeps,
  progress: MoveProgress,
): Promise<void> {
  for (const [id, task] of progress) {
    if (task.step === 'done') continue;
    if (task.step === 'stopping' && (await isBusy(helper, id))) continue;
    await sendContinue(id, task.messageId);
    task.step = 'done';
  }
}

/** Undefined for a task that has ended by itself: moving others takes minutes. */
async function stopTask(
  { helper, stopTurn }: QuitMoveDeps,
  id: string,
  progress: MoveProgress,
): Promise<TaskProgress | undefined> {
  const known = progress.get(id);
  if (known && known.step !== 'stopping') return known;
  const isRunning = await isBusy(helper, id);
  if (!known && !isRunning) return undefined;
  const task: TaskProgress = known ?? { step: 'stopping', messageId: crypto.randomUUID() };
  // Noted first: it may stop although the answer gets lost.
  progress.set(id, task);
  if (isRunning) await stopTurn(id);
  task.step = 'stopped';
  return task;
}

async function isBusy({ request }: QuitMoveDeps['helper'], id: string): Promise<boolean> {
  const answer = await request('harness.running');
  const sessions = isRecord(answer) && Array.isArray(answer.sessions) ? answer.sessions : [];
  return sessions.some((it) => isRecord(it) && it.sessionId === id && it.busy === true);
}

async function moveTask({ helper }: QuitMoveDeps, id: string, task: TaskProgress): Promise<void> {
  // Before anything is asked: no event may be missed.
  const outcome = waitHandoffOutcome(helper, id, HANDOFF_TIMEOUT_MS);
  try {
    const earlier =
      task.step === 'started' ? await stateSince(helper, id, task.earlierIds) : 'none';
    if (earlier === 'resumed') return outcome.cancel();
    if (earlier !== 'active') {
      const earlierIds = await confirmedHandoffIds(helper, id);
      await helper.request('handoff.start', { session_id: id, to_side: 'cloud' });
      Object.assign(task, { step: 'started', earlierIds });
    }
    await outcome.promise;
  } catch (error) {
    outcome.cancel();
    throw error;
  }
}

/** What has become of the move that the dialog has asked for before. */
async function stateSince(
  helper: QuitMoveDeps['helper'],
  id: string,
  earlierIds: TaskProgress['earlierIds'],
): Promise<'resumed' | 'active' | 'failed' | 'none'> {
  if (!earlierIds) return 'none';
  const all = await cloudHandoffsOf(helper, id);
  const states = all.filter((it) => !earlierIds.includes(it.handoffId)).map((it) => it.status);
  if (states.includes('resumed')) return 'resumed';
  if (states.some((status) => status !== 'failed')) return 'active';
  return states.length > 0 ? 'failed' : 'none';
}

async function confirmedHandoffIds(
  helper: QuitMoveDeps['helper'],
  id: string,
): Promise<string[] | null> {
  try {
    const all = await cloudHandoffsOf(helper, id);
    return all.map((it) => it.handoffId).filter((it) => it && !it.startsWith('pending:'));
  } catch {
    // The next attempt starts afresh.
    return null;
  }
}

async function cloudHandoffsOf(
  { request }: QuitMoveDeps['helper'],
  id: string,
): Promise<Handoff[]> {
  const answer = await request('handoff.status');
  const all = isRecord(answer) && Array.isArray(answer.handoffs) ? answer.handoffs : [];
  return (all as Handoff[]).filter((it) => it.sessionId === id && it.toSide === 'cloud');
}
