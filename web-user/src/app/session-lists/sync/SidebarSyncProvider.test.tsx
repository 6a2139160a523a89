import { createCommandBus } from '@qd/core/commands/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, renderHook } from '@testing-library/react';
import { StrictMode, type ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import type { AppServices } from '../../appServices.ts';
import { AppServicesProvider } from '../../AppServicesProvider.tsx';
import { SidebarSyncProvider, useSidebarSync } from './SidebarSyncProvider.tsx';

async function openSidebar() {
  const updated_at = '2026-01-01T00:00:00Z';
  const sessions = [fakeSession({ project_id: '', last_seq: 5, updated_at })];
  const call = vi.fn(async () => ({ sessions }));
  const app = {
    ...{ api: { call }, bus: createCommandBus(), stores: createStores(), platform: fakePlatform() },
    realtime: fakeRealtime(),
  } as unknown as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <StrictMode>
      <AppServicesProvider value={app}>
        <SidebarSyncProvider workspaceId="w1" legacySeen={() => ({})}>
          {children}
        </SidebarSyncProvider>
      </AppServicesProvider>
    </StrictMode>
  );
  const hook = renderHook(useSidebarSync, { wrapper });
  await act(async () => {});
  return { ...hook, bus: app.bus, call };
}

it('keeps one sidebar, which the rest of the app tells what was read and what is new', async () => {
  const { result, rerender, unmount, bus, call } = await openSidebar();
  const sync = result.current;
  rerender();
  expect(result.current).toBe(sync);

  act(() => sync.markUnread('s1'));
  expect(sync.isUnread('s1')).toBe(true);
  await act(() => bus.call('session.seen', { sessionId: 's1', seq: 5 }));
  expect(sync.isUnread('s1')).toBe(false);

  call.mockClear();
  await bus.call('sidebar.refresh', { sessionIds: ['s1'] });
  expect(call).not.toHaveBeenCalled();
  await act(() => bus.call('sidebar.refresh', { sessionIds: ['s1', 'new'] }));
  expect(call).toHaveBeenCalledOnce();

  unmount();
  expect(bus.has('session.seen')).toBe(false);
});

it('fails outside its provider', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  expect(() => renderHook(useSidebarSync)).toThrow('useSidebarSync 必须在 <SidebarHost> 里使用');
});
