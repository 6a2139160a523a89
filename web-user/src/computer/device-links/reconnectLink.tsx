import type { Session } from '@qd/contracts/session.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { parseHelperError } from '#app/helperErrors.ts';
import { translate } from '#kit/text/language.ts';
import { machineSettingsOpener } from '../machines/machineSettingsOpener.ts';
import { loadProjectName } from '../projectName.ts';
import { ExecAuthDialog } from './ExecAuthDialog.tsx';
import { isRefusedHere, type LocalExecView } from './execViews.ts';
import { linkTexts } from './linkTexts.ts';
import {
  enableAndStart,
  linkFolderAndStart,
  needsUser,
  prepareLink,
  prepareNeed,
  type PrepareResult,
} from './prepareLink.ts';

export const RETRY_MS = 1_500;
const START_TRIES = 3;

/** What a dialog says of the session whose tools are to work here. */
export type LinkTask = Pick<Session, 'session_id' | 'title' | 'harness' | 'exec_machine_id'>;

/** Asks the user for what the session still needs. Settles when they are done with the question. */
export async function askExecAuth(
  app: AppServices,
  { helper, task, prepared }: { helper: HelperPort; task: LinkTask; prepared: PrepareResult },
): Promise<'closed' | 'machines'> {
  const need = prepareNeed(prepared);
  if (need === 'none') return 'closed';
  const { pickFolder } = app.platform.files;
  const openMachines = machineSettingsOpener(app, task.exec_machine_id);
  const projectName = await loadProjectName(app.api, need === 'folder' ? prepared.projectId : null);

  const answer = await askInDialog<'closed' | 'machines'>(app, (close) => (
    <ExecAuthDialog
      title={task.title?.trim() || translate(linkTexts.thisTask)}
      harness={task.harness ?? ''}
      projectName={projectName}
      prepared={prepared}
      onOpenMachines={openMachines && (() => close('machines'))}
      onLinkFolder={
        pickFolder && prepared.projectId
          ? (now) => linkFolderAndStart({ helper, pickFolder }, now)
          : undefined
      }
      onClose={() => close('closed')}
    />
  ));
  if (answer === 'machines') openMachines?.();
  return answer ?? 'closed';
}

export interface ReconnectOptions {
  helper: HelperPort;
  task: LinkTask;
  /** The link as it is now. */
  view: Pick<LocalExecView, 'state' | 'reason'> | null | undefined;
}

/**
 * Brings a session's link back, and asks the user where that takes more than another try. `machines`:
 * they have gone to the settings of their machines.
 */
export async function reconnectLink(
  app: AppServices,
  { helper, task, view }: ReconnectOptions,
): Promise<'reconnected' | 'needs_user' | 'pending' | 'machines'> {
  const sessionId = task.session_id;
  if (!isRefusedHere(view?.reason)) {
    const outcome = await tryToReconnect(helper, sessionId);
    if (outcome !== 'needs_user') return outcome;
  }

  const before = await prepareLink(helper, sessionId);
  if (!before) return 'needs_user';
  const { prepared, startError } = await enableAndStart(helper, before);
  if (startError !== undefined) throw startError;
  if (prepareNeed(prepared) === 'none') return 'reconnected';
  const answer = await askExecAuth(app, { helper, task, prepared });
  return answer === 'machines' ? answer : 'needs_user';
}

async function tryToReconnect(helper: HelperPort, sessionId: string) {
  for (let triesLeft = START_TRIES - 1; ; triesLeft -= 1) {
    try {
      // Only this brings back what the user had ended, and no other session with it.
      await helper.request('local_exec.reconnect', { session_id: sessionId });
      return 'reconnected';
    } catch (error) {
      if (needsUser(error)) return 'needs_user';
      if (parseHelperError(error).code !== 'LOCAL_EXEC_PENDING') throw error;
      if (triesLeft === 0) return 'pending';
    }
    await new Promise((resolve) => {
      setTimeout(resolve, RETRY_MS);
    });
  }
}
