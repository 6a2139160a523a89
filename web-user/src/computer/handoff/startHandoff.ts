import type { PermissionMode } from '@qd/contracts/config.ts';
import type { Session } from '@qd/contracts/session.ts';
import { lacksFolder } from '@qd/core/platform/folderRefusal.ts';
import type { HelperPort, RunLocation } from '@qd/core/platform/localRun.ts';
import type { SyncPort } from '@qd/core/platform/sync.ts';
import { parseHelperError } from '#app/helperErrors.ts';
import { translate } from '#kit/text/language.ts';
import type { PushToast } from '#kit/ui/index.ts';
import { handoffErrorText } from './handoffErrorText.ts';
import { HandoffError, waitHandoffOutcome, type HandoffOutcome } from './handoffOutcome.ts';
import { handoffTexts as texts } from './handoffTexts.ts';
import { stopPushProgress, trackPushProgress } from './pushProgress.ts';

const WATCH_MS = 600_000;

// One for the page: the same chat may be open in two panes, or in none while it moves.

/** The chats whose move has been asked for. */
const handoffInFlight = new Set<string>();
/** Ends the watch over a chat's move. */
const watches = new Map<string, () => void>();

export interface StartHandoffOptions {
  helper: Pick<HelperPort, 'request' | 'onEvent'>;
  session: Pick<Session, 'session_id'>;
  target: RunLocation;
  toast: PushToast;
  /** What the agent may do on this computer without asking. */
  permission?: PermissionMode;
  /** Lets the user give the project its folder. True once it has one. */
  askFolder?: () => Promise<boolean>;
  openConflicts?: () => void;
  sync?: Pick<SyncPort, 'onEvent'>;
}

/** Moves a chat between two turns, and tells the user what comes of it. True when it is on its way. */
export async function startHandoff(options: StartHandoffOptions): Promise<boolean> {
  const { session, target, toast, openConflicts, sync } = options;
  const { session_id: sessionId } = session;
  if (handoffInFlight.has(sessionId)) return false;
  handoffInFlight.add(sessionId);
  try {
    const outcome = await requestWithFolder(options);
    if (!outcome) return false;
    // First ends the watch over an earlier move, and with it what that one showed of its files.
    watchHandoff(sessionId, outcome, toast);
    if (target === 'cloud' && sync) trackPushProgress(sync, sessionId);
    if (!outcome.hasFailed) toast(translate(target === 'local' ? texts.nextHere : texts.nextCloud));
    return true;
  } catch (error) {
    const { code, raw } = parseHelperError(error);
    // The user has refused it in the host's own box.
    if (raw.startsWith('CANCELLED')) return false;
    toast(handoffErrorText(code, raw), { error: true });
    if (code === 'OPEN_CONFLICTS') openConflicts?.();
    return false;
  } finally {
    handoffInFlight.delete(sessionId);
  }
}

/** Asks once more when the project had no folder and has got one. Undefined when it hasn't. */
async function requestWithFolder(options: StartHandoffOptions) {
  try {
    return await request(options);
  } catch (error) {
    const { askFolder } = options;
    if (!askFolder || !lacksFolder(parseHelperError(error).code)) throw error;
    return (await askFolder()) ? request(options) : undefined;
  }
}

async function request(options: StartHandoffOptions): Promise<HandoffOutcome> {
  const { helper, session, target, permission } = options;
  const outcome = waitHandoffOutcome(helper, session.session_id, WATCH_MS);
  try {
    await helper.request('handoff.start', {
      session_id: session.session_id,
      to_side: target,
      ...(target === 'local' && permission && { local_permission_mode: permission }),
    });
    return outcome;
  } catch (error) {
    outcome.cancel();
    throw error;
  }
}

/** Tells the user when a move that had begun has failed, wherever they are by then. */
function watchHandoff(sessionId: string, { promise, cancel }: HandoffOutcome, toast: PushToast) {
  watches.get(sessionId)?.();
  watches.set(sessionId, stop);

  function stop(): void {
    cancel();
    if (watches.get(sessionId) !== stop) return;
    watches.delete(sessionId);
    stopPushProgress(sessionId);
  }
  promise.then(stop, (error: HandoffError) => {
    stop();
    if (error.code === 'TIMEOUT') return;
    toast(handoffErrorText(error.code, error.message), { error: true });
  });
}

/** The user has gone, and with them those to be told. */
export function forgetHandoffs(): void {
  // oxlint-disable-next-line unicorn/no-useless-spread -- the list changes while it is walked
  for (const stop of [...watches.values()]) stop();
}
