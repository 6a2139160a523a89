/*
 * Builds the local services from one set of dependencies and returns them as a single record. The
 * helper comes first, because its request function is passed on to the services that copy, import
 * and handle folders.
 */
import { createAttachmentCopier } from './transfers/attachment-copier.ts';
import { createAttachmentUploader } from './transfers/attachment-uploader.ts';
import { createFolderAuthorizer } from './folders/folder-authorizer.ts';
import { createHelper } from './helper/index.ts';
import { createLocalImporter } from './transfers/local-importer.ts';
import { createLocalProjectFolders } from './folders/local-project-folders.ts';
import type { LocalDeps, LocalServices } from './local-services.ts';
import { createUpdateService } from './updates/index.ts';

export function createLocalServices(deps: LocalDeps): LocalServices {
  const helperServices = createHelper(deps);
  // A copy, so the caller's deps stay as they are. The function is passed without its object and
  // can't rely on `this` being the helper.
  const helperDeps = { ...deps, helperRequest: helperServices.helper.request };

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
