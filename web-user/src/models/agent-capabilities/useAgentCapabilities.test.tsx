import type { Environment } from '@qd/contracts/workspace.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { AppWorkspaceProvider, useWorkspace } from '#app/workspace/index.ts';
import { useAgentCapabilities } from './useAgentCapabilities.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('looks again when the cloud server changes, and when a session begins or ends', async () => {
  const env: Environment = { state: 'running' };
  let capabilityCalls = 0;
  const call = async (operation: string) => {
    if (operation === 'lifecycle.GetEnvironment') return { ...env };
    if (operation !== 'catalog.GetEffectiveCapabilities') return { workspace_id: 'w1' };
    capabilityCalls += 1;
    return { items: [{ harness: 'codex', reported: true }] };
  };
  const services = { call } as unknown as Services;
  const app = { stores: createStores() } as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>
      <AppServicesProvider value={app}>
        <AppWorkspaceProvider>{children}</AppWorkspaceProvider>
      </AppServicesProvider>
    </ServicesProvider>
  );
  const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms));
  const { result, rerender } = renderHook(
    ({ sessionState }: { sessionState?: string }) => ({
      ...useWorkspace(),
      ...useAgentCapabilities('w1', 'codex', { sessionState }),
    }),
    { wrapper, initialProps: {} },
  );
  await pass(0);
  expect(result.current).toMatchObject({ loaded: true, reported: true, supports_images: false });
  expect(capabilityCalls).toBe(1);

  env.harness_capabilities = { codex: { supports_images: true } };
  await act(async () => result.current.reloadEnv());
  expect(capabilityCalls).toBe(2);

  // The first known state is none to compare with.
  rerender({ sessionState: 'running' });
  await pass(10_000);
  expect(capabilityCalls).toBe(2);
  rerender({ sessionState: 'waiting' });
  await pass(0);
  rerender({ sessionState: 'idle' });
  await pass(10_000);
  expect(capabilityCalls).toBe(4);
});

it('looks again after a failure, once the connection is back', async () => {
  const statuses = createListeners<ConnectionStatus>();
  let isDown = true;
  const call = vi.fn(async () => {
    if (isDown) throw new NetworkError();
    return { items: [{ harness: 'codex', capabilities: { supports_images: true } }] };
  });
  const services = { call } as unknown as Services;
  const realtime = { onStatusChange: statuses.add };
  const app = { realtime } as unknown as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>
      <AppServicesProvider value={app}>{children}</AppServicesProvider>
    </ServicesProvider>
  );
  const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms));
  const reconnect = async () => {
    for (const status of ['reconnecting', 'open'] as const) statuses.emit(status);
    await pass(0);
  };
  const { result } = renderHook(() => useAgentCapabilities('w1', 'codex'), { wrapper });
  await pass(0);
  expect(result.current.supports_images).toBe(false);

  isDown = false;
  await reconnect();
  expect(result.current.supports_images).toBe(true);
  await reconnect();
  expect(call, 'what is known stays').toHaveBeenCalledTimes(2);
});
