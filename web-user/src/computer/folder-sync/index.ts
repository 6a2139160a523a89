// Folders of this computer that are kept in step with the cloud.

export { startLocalCopy } from './first-sync/startLocalCopy.ts';
export { SyncModeMenu } from './options/SyncModeMenu.tsx';
export { syncFeature } from './syncFeature.ts';
