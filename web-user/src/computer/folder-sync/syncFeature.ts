import type { Feature } from '#app/feature.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { registerSync } from './registerSync.tsx';

/** Folders of this computer that are kept in step with their project in the cloud. */
export const syncFeature: Feature = {
  name: 'sync',
  register: (app) => registerSync(app, { entries: RELEASE_FEATURES.d3Sync }),
};
