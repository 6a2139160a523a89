import type { SettingsPane } from '@qd/core/registry/entries.ts';
import { useMemo, type ReactNode } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useCaps } from '../platformHooks.ts';
import { useRegistryList } from '../useStore.ts';

/** The panes of the settings that this platform offers. */
export function useSettingsPanes(): readonly SettingsPane<ReactNode>[] {
  const panes = useRegistryList(useAppServices().registries.settingsPanes);
  const caps = useCaps();
  return useMemo(() => panes.filter(({ when }) => when?.(caps) ?? true), [panes, caps]);
}
