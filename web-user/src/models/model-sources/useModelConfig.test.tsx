import type { ModelConfig } from '@qd/contracts/models.ts';
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { useModelConfig } from './useModelConfig.ts';

it('never puts an answer from before a change in its place', async () => {
  const answers: PromiseWithResolvers<ModelConfig>[] = [];
  const call = () => {
    answers.push(Promise.withResolvers());
    return answers.at(-1)!.promise;
  };
  const onModelSourcesChanged = vi.fn();
  const env = { call, onModelSourcesChanged } as unknown as SettingsEnv;
  const { result } = renderHook(() => useModelConfig(), {
    wrapper: ({ children }) => <SettingsEnvProvider value={env}>{children}</SettingsEnvProvider>,
  });
  const answer = (config: ModelConfig) => act(async () => answers.at(-1)!.resolve(config));
  await answer({ auto_source_fallback: true });

  act(() => void result.current.reload());
  act(() => result.current.applyConfig({ auto_source_fallback: false }));
  await answer({ auto_source_fallback: true });
  expect([result.current.config, result.current.loading, answers.length]).toEqual([
    { auto_source_fallback: false },
    true,
    3,
  ]);

  await answer({ auto_source_fallback: false, byoks: [] });
  expect(result.current.config).toEqual({ auto_source_fallback: false, byoks: [] });
  expect(onModelSourcesChanged).toHaveBeenCalledTimes(2);
});
