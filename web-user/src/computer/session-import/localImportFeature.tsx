/*
 * Registers the settings pane for imports, and the import of local sessions only where its release
 * flag is on. The undo functions of both are joined into one, so whoever registers the feature can
 * take everything back at once.
 */
import { joinUndos } from '@qd/core/undos.ts';
import type { Feature } from '#app/feature.ts';
import { latePart } from '#app/late-parts/index.ts';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { translate } from '#kit/text/language.ts';
import { packageTexts } from './package/packageTexts.ts';
import { registerLocalImport } from './registerLocalImport.tsx';

const ImportSessionsPane = latePart(
  async () => (await import('./ImportSessionsPane.tsx')).ImportSessionsPane,
);

/** Sessions and projects that come from elsewhere. */
export const localImportFeature: Feature = {
  name: 'localimport',
  register({ registries }) {
    return joinUndos([
      registries.settingsPanes.register({
        id: 'imports',
        order: 140,
        group: 'integrations',
        // A getter, so the label is translated at each read.
        get label() {
          return translate(packageTexts.title);
        },
        view: () => <ImportSessionsPane />,
      }),
      ...(RELEASE_FEATURES.d4Import ? [registerLocalImport(registries)] : []),
    ]);
  },
};
