/*
 * Adds the runner settings under the id `runner`, by which the run notices find and open them. The
 * pane itself comes through a dynamic import, so registering it doesn't load its code.
 */
import type { Registries } from '@qd/core/registry/index.ts';
import { type ReactNode } from 'react';
import { latePart } from '#app/late-parts/index.ts';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';
import { runnerName } from './runnerName.ts';

const RunnerPane = latePart(async () => (await import('./RunnerPane.tsx')).RunnerPane);

/** Adds the agents on this computer to the settings. Returns the removal. */
export function registerRunnerPane({
  settingsPanes,
}: Pick<Registries<ReactNode>, 'settingsPanes'>): () => void {
  return settingsPanes.register({
    id: 'runner',
    order: 35,
    group: 'personal',
    when: ({ canRunLocal }) => canRunLocal,
    // A getter, so that the name is translated when it is read and not once at registration.
    get label() {
      return translate(runnerName);
    },
    view: () => (
      <SettingsBridge>
        <RunnerPane />
      </SettingsBridge>
    ),
  });
}
