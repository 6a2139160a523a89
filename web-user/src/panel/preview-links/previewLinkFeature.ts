import { onAppReset } from '#app/appReset.ts';
import type { Feature } from '#app/feature.ts';
import { annotationStore, previewStore } from '../preview/model/index.ts';

/** Previews of the sites that sessions serve, and the links that lead to them. */
export const previewLinkFeature: Feature = {
  name: 'previewLink',
  register(app) {
    const undos = [onAppReset(app, previewStore.reset), onAppReset(app, annotationStore.reset)];
    return () => undos.forEach((undo) => undo());
  },
};
