import type { ModelConfig } from '@qd/contracts/models.ts';
import { useCallback } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useLatest } from '#kit/ui/index.ts';

export interface HeldModelConfig {
  config: ModelConfig | undefined;
  /** Why the latest load failed. The configuration of an earlier one stays. */
  error: unknown;
  loading: boolean;
  /** After a change that was answered with something else. Never fails. */
  reload: () => Promise<void>;
  /** After a change that was answered with the whole configuration, or of which the outcome is known. */
  applyConfig: (config: ModelConfig | ((held: ModelConfig) => ModelConfig)) => void;
}

/** The user's model sources while they are being changed. */
export function useModelConfig(onChanged?: () => void): HeldModelConfig {
  const { call, onModelSourcesChanged } = useSettingsEnv();
  const latestChanged = useLatest(onChanged);
  const { data, error, loading, reload, setData } = useAsyncData(
    () => call('account.GetModelConfig', {}),
    [],
  );

  const tellOthers = useCallback(() => {
    onModelSourcesChanged();
    latestChanged.current?.();
  }, [onModelSourcesChanged, latestChanged]);

  const applyConfig = useCallback(
    (config: ModelConfig | ((held: ModelConfig) => ModelConfig)) => {
      setData((held) => (typeof config === 'function' ? held && config(held) : config));
      tellOthers();
    },
    [setData, tellOthers],
  );

  const reloadChanged = useCallback(() => {
    tellOthers();
    return reload();
  }, [reload, tellOthers]);

  return { config: data, error, loading, reload: reloadChanged, applyConfig };
}
