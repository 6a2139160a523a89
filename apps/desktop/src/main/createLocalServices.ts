/*
 * Wires the app's local services together: the helper is created before the rest, and its request
 * function joins the shared dependencies of those that need it. Updates and uploads get the plain
 * dependencies.
 */
import { createAttachmentCopier } from './transfers/attachmentCopier.ts';
import { createAttachmentUploader } from './transfers/attachmentUploader.ts';
import { createFolderAuthorizer } from './folders/folderAuthorizer.ts';
import { createHelper } from './helper/index.ts';
import { createLocalImporter } from './transfers/localImporter.ts';
import { createLocalProjectFolders } from './folders/localProjectFolders.ts';
import type { LocalDeps, LocalServices } from './localServices.ts';
import { createUpdateService } from './updates/index.ts';

export function createLocalServices(deps: LocalDeps): LocalServices {
  const helperServices = createHelper(deps);
  const helperDeps = { ...deps, helperRequest: helperServices.helper.request };

  // The helper's own entries are spread first, so a later key of the same name would win over
  // them.
  return {
    ...helperServices,
    updates: createUpdateService(deps),
    uploader: createAttachmentUploader(deps),
    attachCopier: createAttachmentCopier(helperDeps),
    localImporter: createLocalImporter(helperDeps),
    authorizeFolder: createFolderAuthorizer(helperDeps),
    localProjectFolders: createLocalProjectFolders(helperDeps),
  };
}
