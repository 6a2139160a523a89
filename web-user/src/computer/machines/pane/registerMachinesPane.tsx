/*
 * Puts the machines pane into the settings and loads its component through a late import, so
 * registering it doesn't pull in the pane's code.
 */
import type { Registries } from '@qd/core/registry/index.ts';
import { type ReactNode } from 'react';
import { latePart } from '#app/late-parts/index.ts';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';

const MachinesPane = latePart(async () => (await import('./MachinesPane.tsx')).MachinesPane);

/** Adds the user's machines to the settings. Returns the removal. */
export function registerMachinesPane(
  { settingsPanes }: Pick<Registries<ReactNode>, 'settingsPanes'>,
  { exec }: { exec: boolean },
): () => void {
  return settingsPanes.register({
    id: 'machines',
    order: 215,
    group: 'workspace',
    // A getter, so the label is translated at each read and not fixed at registration.
    get label() {
      return translate({ zh: '机器', en: 'Machines' });
    },
    view: ({ anchor }) => (
      <SettingsBridge>
        <MachinesPane exec={exec} anchor={anchor} />
      </SettingsBridge>
    ),
  });
}
