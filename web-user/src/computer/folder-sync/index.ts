// Folders of this computer that are kept in step with the cloud.

export { syncFeature } from './syncFeature.ts';
export { syncFolderStoreOf, useSyncFolder } from './syncFolders.ts';
