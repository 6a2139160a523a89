import { buildCommitId } from './app/platform/webPlatform.ts';

// What a page needs to show the interface.
export { mount, type MountHandle, type MountOptions } from './start/mount.tsx';
export { preparePage } from './start/preparePage.ts';
export { openUnreleasedFeatures } from './app/releaseFeatures.ts';
export { definePlatform, type PlatformOptions } from './app/platform/definePlatform.ts';

/** Which source the interface was built from. */
export const BUILD = { commitId: buildCommitId() };
