/*
 * Offers the list of shortcuts as a pane of the settings. The registered entry draws
 * `ShortcutsPane`, which reads `os` and `web` through `useShortcutEnv` and gives them to the same
 * list that the help shows.
 */
import type { Registries } from '@qd/core/registry/index.ts';
import type { ReactNode } from 'react';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { InfoTip, PageTitle } from '#kit/ui/index.ts';
import { primaryShortcutLabel } from './shortcutLabels.ts';
import { ShortcutList } from './ShortcutList.tsx';
import { useShortcutEnv } from './shortcutsContext.ts';
import { shortcutTexts } from './shortcutTexts.ts';

/** Adds the list of shortcuts to the settings. Returns its removal. */
export function registerShortcutsPane({
  settingsPanes,
}: Pick<Registries<ReactNode>, 'settingsPanes'>): () => void {
  // `ShortcutsProvider` passes this id as `paneId` to `settings.open`, so the two have to change
  // together.
  return settingsPanes.register({
    id: 'shortcuts',
    order: 50,
    group: 'personal',
    // A getter, so the title is translated at each read and not once at registration.
    get label() {
      return translate(shortcutTexts.title);
    },
    view: () => <ShortcutsPane />,
  });
}

export function ShortcutsPane() {
  const t = useT();
  const { os, web } = useShortcutEnv();
  // Fills in the keys that the info text names.
  const keys = {
    help: primaryShortcutLabel('help', web, os),
    palette: primaryShortcutLabel('palette', web, os),
  };
  return (
    <>
      <div className="rz-st-hd">
        <PageTitle
          title={t(shortcutTexts.title)}
          info={<InfoTip label={t(shortcutTexts.info)}>{t(shortcutTexts.infoText, keys)}</InfoTip>}
        />
      </div>
      <div className="kb-settings">
        <ShortcutList os={os} web={web} />
      </div>
    </>
  );
}
