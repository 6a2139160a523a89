import type { Registries } from '@qd/core/registry/index.ts';
import { lazy, type ReactNode } from 'react';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';

const MachinesPane = lazy(() =>
  import('./MachinesPane.tsx').then((module) => ({ default: module.MachinesPane })),
);

/** Adds the user's machines to the settings. Returns the removal. */
export function registerMachinesPane(
  { settingsPanes }: Pick<Registries<ReactNode>, 'settingsPanes'>,
  { exec }: { exec: boolean },
): () => void {
  return settingsPanes.register({
    id: 'machines',
    order: 215,
    group: 'workspace',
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
