import type { Feature } from '#app/feature.ts';
import { registerComposerCommands } from './liveComposers.ts';

/** Lets features write in composers that they don't draw. */
export const composerFeature: Feature = {
  name: 'composer',
  register: ({ bus, platform: { storage }, registries }) =>
    registerComposerCommands({ bus, storage, registries }),
};
