import { buildCommitId } from './platform/webPlatform.ts';

// What a page needs to show the interface.
export { mount, type MountHandle, type MountOptions } from './app/mount.tsx';
export { preparePage } from './app/preparePage.ts';
export { definePlatform, type PlatformOptions } from './platform/definePlatform.ts';

/** Which source the interface was built from. */
export const BUILD = { commitId: buildCommitId() };
