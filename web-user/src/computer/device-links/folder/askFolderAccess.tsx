import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { loadProjectName } from '../../projectName.ts';
import { FolderAccessDialog } from './FolderAccessDialog.tsx';

export interface FolderRequest {
  projectId: string;
  /** What the project needs its folder for. */
  origin?: 'local_run' | 'handoff' | 'attach_cloud' | 'settings';
}

/** Lets the user give a project its folder on this computer. True once it has one. */
export async function askFolderAccess(app: AppServices, request: FolderRequest): Promise<boolean> {
  const { sync } = app.platform;
  if (!sync) return false;
  const projectName = await loadProjectName(app.api, request.projectId);
  const isGranted = await askInDialog<boolean>(app, (answer) => (
    <FolderAccessDialog
      projectName={projectName}
      onAllow={async () => {
        // Without a folder the user has only left the picker, and may try again.
        if (await sync.authorizeFolder(request)) answer(true);
      }}
      onRefuse={() => answer(false)}
    />
  ));
  return isGranted === true;
}
