import type { Session } from '@qd/contracts/session.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { onUserGone } from '#app/appReset.ts';
import type { AppServices } from '#app/appServices.ts';
import { parseHelperError } from '#app/helperErrors.ts';
import { enableAndStart, prepareLink, prepareNeed } from './prepareLink.ts';
import { askExecAuth, RETRY_MS } from './reconnectLink.tsx';

const PREPARE_TRIES = 5;
/** The session isn't ready yet, or the program has just ended and starts anew with the next request. */
const PASSING_FAILURES: ReadonlySet<string | undefined> = new Set([
  'LOCAL_EXEC_PENDING',
  'HELPER_EXITED',
]);

/** The sessions whose links are being started, or lack what the user was asked for: nobody asks twice. */
const takenUpOf = onePer((_helper: HelperPort) => new Set<string>());

interface TakeUpOptions {
  helper: HelperPort;
  sessionId: string;
  task: () => Session;
}

/** Starts a session's link, and asks the user for what it lacks. Returns the end of it. */
export function takeUpLink(
  app: AppServices,
  { helper, sessionId, task }: TakeUpOptions,
): (() => void) | undefined {
  const sessions = takenUpOf(helper);
  if (sessions.has(sessionId)) return undefined;
  sessions.add(sessionId);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let state: 'open' | 'handled' | 'ended' = 'open';

  async function prepare(triesLeft: number): Promise<void> {
    try {
      const before = await prepareLink(helper, sessionId);
      if (state === 'ended') return;
      const outcome = before && (await enableAndStart(helper, before));
      if (state !== 'open' || !outcome) return;
      if (outcome.startError !== undefined) throw outcome.startError;
      state = 'handled';
      if (prepareNeed(outcome.prepared) === 'none') return void sessions.delete(sessionId);
      startOnceAllowed(app, helper, sessionId);
      await askExecAuth(app, { helper, task: task(), prepared: outcome.prepared });
    } catch (error) {
      if (state !== 'open') return;
      if (PASSING_FAILURES.has(parseHelperError(error).code) && triesLeft > 1) {
        timer = setTimeout(() => void prepare(triesLeft - 1), RETRY_MS);
      } else {
        sessions.delete(sessionId);
      }
    }
  }

  void prepare(PREPARE_TRIES);
  return () => {
    clearTimeout(timer);
    if (state === 'open') sessions.delete(sessionId);
    state = 'ended';
  };
}

/** The question leads to the settings, where the user allows the work while no chat is in view. */
function startOnceAllowed(app: AppServices, helper: HelperPort, sessionId: string): void {
  async function tryAgain(): Promise<void> {
    const before = await prepareLink(helper, sessionId);
    const { prepared, startError } = before ? await enableAndStart(helper, before) : {};
    if (prepared && startError === undefined && prepareNeed(prepared) === 'none') end();
  }
  const undos = [
    helper.onEvent(({ type }) => {
      if (type !== 'devices.changed') return;
      tryAgain().catch(() => {
        // The session waits for the next change. Its card tells what is wrong.
      });
    }),
    onUserGone(app, () => end()),
  ];
  function end(): void {
    for (const undo of undos) undo();
    takenUpOf(helper).delete(sessionId);
  }
}
