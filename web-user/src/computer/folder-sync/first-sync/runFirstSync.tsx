import type { SyncMode } from '@qd/contracts/sync.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import type { SyncPort } from '@qd/core/platform/sync.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, useToast } from '#kit/ui/index.ts';
import { loadProjectName } from '../../projectName.ts';
import { userModeOf } from '../options/syncModes.ts';
import { grantFolder } from '../state/syncFolders.ts';
import { FirstSyncDialog } from './FirstSyncDialog.tsx';
import { firstSyncTexts as texts } from './firstSyncTexts.ts';

/** Brings a project into the cloud that is only on this computer. True once its files are on their way. */
export async function runFirstSync(app: AppServices, projectId: string): Promise<boolean> {
  const { sync } = app.platform;
  if (!sync) throw new ZhEnError(texts.noPort);
  const name = await loadProjectName(app.api, projectId);
  const hasStarted = await askInDialog<boolean>(app, (answer) => (
    <FirstSync api={app.api} port={sync} projectId={projectId} name={name} onAnswer={answer} />
  ));
  return hasStarted === true;
}

interface FirstSyncProps {
  api: AppServices['api'];
  port: SyncPort;
  projectId: string;
  name: string;
  onAnswer: (hasStarted: boolean) => void;
}

function FirstSync({ api, port, projectId, name, onAnswer }: FirstSyncProps) {
  const t = useT();
  const toast = useToast();

  async function start(mode: SyncMode): Promise<void> {
    // Without a folder the user has only left the picker, and may try again.
    if (!(await grantFolder(port, { projectId, origin: 'attach_cloud' }))) return;
    try {
      await saveFirstSyncMode(api, projectId, mode);
      port.refresh();
    } catch (error) {
      toast(t(texts.modeNotSaved, { error: errorMessage(error) }), { error: true });
    }
    toast(t(texts.uploading, { name }));
    onAnswer(true);
  }

  return <FirstSyncDialog projectName={name} onStart={start} onClose={() => onAnswer(false)} />;
}

/** The choice holds for all projects, unless the user sets them one by one. */
export async function saveFirstSyncMode(
  { call }: AppServices['api'],
  project_id: string,
  chosen: SyncMode,
): Promise<void> {
  const { mode, custom_default = 'auto' } = await call('sync.GetSyncSettings', {});
  if (mode === 'custom') {
    const own = chosen === custom_default ? 'inherit' : chosen;
    await call('sync.PutSyncSettings', { mode: own, project_id });
  } else if (userModeOf({ mode }) !== chosen) {
    await call('sync.PutSyncSettings', { mode: chosen });
  }
}
