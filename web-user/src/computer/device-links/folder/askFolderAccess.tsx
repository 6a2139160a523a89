import type { TextPair } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { translate } from '#kit/text/language.ts';
import type { PushToast } from '#kit/ui/index.ts';
import { grantFolder } from '../../folder-sync/state/syncFolders.ts';
import { loadProjectName } from '../../projectName.ts';
import { FolderAccessDialog } from './FolderAccessDialog.tsx';

const texts = {
  granted: { zh: '已允许访问 {name}', en: 'Access allowed for {name}' },
  refused: {
    zh: '未授权，不会在这台电脑上运行这个项目',
    en: 'Not allowed — this project won’t run on this computer',
  },
} satisfies Record<string, TextPair>;

export interface FolderRequest {
  projectId: string;
  /** What the project needs its folder for. */
  origin?: 'local_run' | 'handoff' | 'attach_cloud' | 'settings';
}

/**
 * Lets the user give a project its folder on this computer. True once it has one. With `toast` the user
 * hears what came of it, for whoever says nothing more.
 */
export async function askFolderAccess(
  app: AppServices,
  request: FolderRequest,
  toast?: PushToast,
): Promise<boolean> {
  const { sync } = app.platform;
  if (!sync) return false;
  const projectName = await loadProjectName(app.api, request.projectId);
  const isGranted = await askInDialog<boolean>(app, (answer) => (
    <FolderAccessDialog
      projectName={projectName}
      onAllow={async () => {
        // Without a folder the user has only left the picker, and may try again.
        if (await grantFolder(sync, request)) answer(true);
      }}
      onRefuse={() => answer(false)}
    />
  ));
  // There is no answer when the user has signed out.
  if (isGranted !== undefined) {
    toast?.(translate(isGranted ? texts.granted : texts.refused, { name: projectName }));
  }
  return isGranted === true;
}
