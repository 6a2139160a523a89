import type { HelperPort, RunLocation } from '@qd/core/platform/localRun.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, onTestFinished } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { RELEASE_FEATURES } from '#app/releaseFeatures.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { useCanRunHere, useRunsHere } from './useRunsHere.ts';

it('keeps no task here once the user has picked an agent that isn’t installed', async () => {
  RELEASE_FEATURES.d1Harness = true;
  onTestFinished(() => {
    RELEASE_FEATURES.d1Harness = false;
  });
  const installed = { kind: 'claude_code', status: 'ok', version: '2.0', hostable: true };
  let choice: RunLocation = 'cloud';
  const { app: webApp } = startFakeSessionApp();
  const platform = {
    ...webApp.platform,
    caps: { ...webApp.platform.caps, canRunLocal: true },
    helper: { request: async () => ({ items: [installed] }) } as unknown as HelperPort,
    localRun: {
      runLocationChoice: () => choice,
      setRunLocationChoice(next: RunLocation) {
        choice = next;
      },
      onSessionCreated() {},
    },
  };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={{ ...webApp, platform }}>{children}</AppServicesProvider>
    </PlatformProvider>
  );
  const { result, rerender } = renderHook(
    ({ harness }) => {
      const canRunHere = useCanRunHere(harness);
      return { canRunHere, runsHere: useRunsHere(canRunHere ? 'local' : 'cloud') };
    },
    { initialProps: { harness: 'claude_code' }, wrapper },
  );
  await act(async () => {});
  expect(result.current).toEqual({ canRunHere: true, runsHere: true });
  rerender({ harness: 'codex' });
  // The platform tells nobody of its choice here.
  rerender({ harness: 'codex' });
  expect(result.current).toEqual({ canRunHere: false, runsHere: false });
});
