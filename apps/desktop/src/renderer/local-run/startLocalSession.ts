import { HARNESS_IDS } from '@qd/contracts/common.ts';
import type { Session } from '@qd/contracts/session.ts';
import { isRecord } from '@qd/core/json.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { lacksFolder } from '@qd/core/platform/folderRefusal.ts';
import type { FolderAuthHandler, HelperPort, SessionStart } from '@qd/core/platform/localRun.ts';

export interface LocalStartOptions {
  helper: Pick<HelperPort, 'request'>;
  /** Asks the user for access to the project's folder. */
  askForFolder?: FolderAuthHandler;
  newId: () => string;
}

/** Starts the agent of a new session on this computer, once the project has a folder here. */
export async function startLocalSession(
  session: Session,
  start: SessionStart,
  { helper, askForFolder, newId }: LocalStartOptions,
): Promise<void> {
  const { session_id, project_id, standalone } = session;
  // The same message id both times, so that the message arrives once.
  const params = startParams(session_id, start, newId);
  const send = () => helper.request('local_run.start', params);
  if (!askForFolder || !project_id) {
    await send();
    return;
  }

  const request = { projectId: project_id, sessionId: session_id };
  const mustAsk = !standalone && (await hasNoFolder(helper, project_id));
  if (mustAsk && !(await askForFolder(request))) {
    throw new Error('FOLDER_NOT_AUTHORIZED: 没有允许访问项目文件夹');
  }
  try {
    await send();
  } catch (error) {
    const isGranted =
      lacksFolder(messageOf(error)) && (await askForFolder(request).catch(() => false));
    if (!isGranted) throw error;
    await send();
  }
}

function startParams(
  session_id: string,
  { initial_message: text, model, harness }: SessionStart,
  newId: () => string,
): Record<string, unknown> {
  const chosenModel = model ? { model } : {};
  return {
    session_id,
    ...(text && { initial_message: { clientMsgId: newId(), session_id, text, ...chosenModel } }),
    ...chosenModel,
    ...(HARNESS_IDS.some((known) => known === harness) && { harness }),
  };
}

/** False also when the program doesn't say: the start itself will tell then. */
async function hasNoFolder({ request }: LocalStartOptions['helper'], id: string): Promise<boolean> {
  const status = await request('sync.status').catch(() => undefined);
  if (!isRecord(status) || !Array.isArray(status.folders)) return false;
  return !status.folders.some((folder) => isRecord(folder) && folder.projectId === id);
}
