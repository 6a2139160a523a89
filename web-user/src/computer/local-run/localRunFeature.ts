import type { Feature } from '#app/feature.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { registerAccessRequests } from '../access-requests/index.ts';

/** Tasks that work on this computer. */
export const localRunFeature: Feature = {
  name: 'localrun',
  register(app) {
    const undos = RELEASE_FEATURES.d2Exec ? [registerAccessRequests(app)] : [];
    return () => {
      for (const undo of undos.toReversed()) undo();
    };
  },
};
