import { ZhEnError } from '@qd/core/api/errors.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { loadProjectName } from '../../projectName.ts';
import { syncFolderStoreOf } from '../state/syncFolders.ts';
import { isPausedByConflicts } from '../state/syncLook.ts';
import { ConflictDialog } from './ConflictDialog.tsx';
import { conflictErrorText, conflictTexts as texts } from './conflictTexts.ts';

/**
 * Lets the user resolve a project's conflicts, and settles when they have left the dialog. Rejects,
 * with a text for the user, when there is nothing to open.
 */
export async function openConflicts(app: AppServices, projectId: string): Promise<void> {
  const { sync } = app.platform;
  if (!sync) throw new ZhEnError(texts.noPort);
  const folders = await sync.folders().catch((error: unknown) => {
    throw new ZhEnError(conflictErrorText(error), { cause: error });
  });
  const folder = folders.find((at) => at.projectId === projectId);
  if (!folder) throw new ZhEnError(texts.noFolder);
  const projectName = await loadProjectName(app.api, projectId, folder.displayName);

  await askInDialog<boolean>(app, (answer) => (
    <ConflictDialog
      port={sync}
      syncFolderId={folder.syncFolderId}
      projectName={projectName}
      isPaused={isPausedByConflicts(folder)}
      onClose={answer}
    />
  ));
  await syncFolderStoreOf(sync).reload();
}
