/*
 * Checks what becomes of a drawer tab between the `drawer.open` command and the state that the
 * page ends up with. Each test opens tabs through the real command bus, which changes the drawer
 * store; the hooks rendered here react to that change and may undo it, open a preview or call a
 * spy. The tests then read the stores and spies, not any markup. Bus and drawer store are new for
 * each render, while `previewStore` and `localStorage` are shared and must be emptied between
 * tests.
 */
import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import type { DrawerOpenPayload } from '@qd/core/commands/topics.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { selectDrawer } from '@qd/core/stores/drawer.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { act, renderHook } from '@testing-library/react';
import { StrictMode, type ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { DRAWER_TAB_TYPES } from '#app/drawer/drawerTabs.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { fakePlatform } from '../../testing/fakePlatform.ts';
import { previewStore } from '../preview/model/index.ts';
import { registerDrawerTab } from './drawerTabKinds.tsx';
import {
  useDrawerTabReconciler,
  type DrawerTabReconcilerOptions,
} from './useDrawerTabReconciler.ts';
import { useSessionDrawer } from './useSessionDrawer.ts';

beforeEach(() => {
  localStorage.clear();
  // The store is a module-level singleton. Previews left by an earlier test would make the id
  // `preview:1`, which the first test expects, uncertain.
  previewStore.reset();
});

const SITE = 'http://localhost:3000/';

/**
 * Builds one page for the session `s1`. The options given are spread last, so a test names only
 * what differs from a page that may have everything and shows its own previews.
 */
function renderReconciler(options: Partial<DrawerTabReconcilerOptions> = {}) {
  const openExternal = vi.fn();
  const openSideChat = vi.fn();
  const platform = fakePlatform({ openExternal });
  const parts = { registries: createRegistries<ReactNode>(), stores: createStores() };
  const bus = createCommandBus();
  const app = { ...parts, bus, platform } as Partial<AppServices> as AppServices;
  registerDrawerCommands({ ...parts, bus, caps: () => platform.caps });
  for (const type of DRAWER_TAB_TYPES) registerDrawerTab(app, type, () => null);

  const { result } = renderHook(
    () => {
      // The two hooks share the drawer of `s1`: this one gives each preview its tab there, the
      // reconciler handles the tabs just opened. A pane has no drawer of its own, so the hook is
      // disabled for it.
      useSessionDrawer('s1', !options.pane);
      return useDrawerTabReconciler({
        sessionId: 's1',
        pane: false,
        openSideChat,
        sideChatOk: true,
        serverOk: true,
        localExternal: false,
        ...options,
      });
    },
    {
      // StrictMode repeats effects at mount and runs state updaters twice, so the exact counts
      // expected below would also show work that a repeat doubles.
      wrapper: ({ children }) => (
        <StrictMode>
          <PlatformProvider platform={platform}>
            <AppServicesProvider value={app}>{children}</AppServicesProvider>
          </PlatformProvider>
        </StrictMode>
      ),
    },
  );
  const drawer = () => selectDrawer('s1')(parts.stores.drawer.getState());
  return {
    signal: () => result.current,
    openExternal,
    openSideChat,
    drawer,
    ids: () => drawer().tabs.map(({ id }) => id),
    // The async `act` waits for the command and flushes the layout effects after it, so the
    // reconciler has already answered when `open` resolves.
    open: (payload: DrawerOpenPayload) =>
      act(async () => bus.call('drawer.open', { sessionId: 's1', ...payload })),
  };
}

it('turns an address into a preview, and loses no tab of a full drawer to it', async () => {
  const { open, ids, drawer } = renderReconciler();
  for (const toolCallId of ['a', 'b', 'c', 'd', 'e', 'f', 'g']) {
    await open({ type: 'subagent', toolCallId });
  }
  await open({ type: 'changes' });
  // Taken from the store after eight openings, so that the comparison is with the tabs the drawer
  // really holds. The address tab must vanish without having pushed one of them out.
  const before = ids();
  await open({ type: 'preview', url: SITE });
  expect(ids()).toEqual([...before, 'preview:1']);
  expect(drawer()).toMatchObject({ open: true, activeTabId: 'preview:1' });

  await open({ type: 'preview', url: SITE });
  await open({ type: 'preview', url: SITE, newTab: true });
  // Three requests for one address leave two previews: the second request reuses the first
  // preview, and only `newTab` adds another.
  expect(previewStore.get('s1').pv.tabs.map(({ cur }) => cur)).toEqual([SITE, SITE]);
});

// A pane sends even a public address out. With `localExternal` it takes a local address as well,
// hence `SITE` in the second case.
it.each([
  { why: 'in the split view', options: { pane: true }, url: 'https://example.com/' },
  { why: 'for servers out of reach', options: { localExternal: true }, url: SITE },
])('leaves addresses to the browser $why', async ({ options, url }) => {
  const { open, openExternal, ids, drawer } = renderReconciler(options);
  await open({ type: 'preview', url });
  expect(openExternal.mock.calls).toEqual([[url]]);
  expect([ids(), drawer().open]).toEqual([[], false]);
});

it('opens no address that does more than lead somewhere', async () => {
  // In a pane an http address would reach `openExternal`, so the silent spy shows that the scheme
  // was refused. The tab is removed all the same.
  const { open, openExternal, ids } = renderReconciler({ pane: true });
  await open({ type: 'preview', url: 'javascript:alert(1)' });
  expect(openExternal).not.toHaveBeenCalled();
  expect(ids()).toEqual([]);
});

it('shows the side chat of a pane beside it, each time it is asked for', async () => {
  const { open, openSideChat, ids, drawer } = renderReconciler({ pane: true });
  await open({ type: 'sideChat' });
  // The first request left no tab behind, so the second is again a new opening and calls the spy
  // again. The `computer` tab is removed too, but adds no call.
  await open({ type: 'sideChat' });
  await open({ type: 'computer' });
  expect(openSideChat).toHaveBeenCalledTimes(2);
  expect([ids(), drawer().open]).toEqual([[], false]);
});

it('closes what the session may not have', async () => {
  const { open, ids } = renderReconciler({ sideChatOk: false, serverOk: false });
  await open({ type: 'sideChat' });
  await open({ type: 'computer', takeover: true });
  await open({ type: 'changes' });
  expect(ids()).toEqual(['changes']);
});

it('makes the cloud server’s tab anew for each request to take it over', async () => {
  const { open, signal, drawer } = renderReconciler();
  await open({ type: 'computer' });
  expect(signal()).toEqual({ takeover: false, n: 0 });
  await open({ type: 'computer', takeover: true });
  // The tab exists already, so each takeover raises `n` by one: 0, 1, 2. The request is stripped
  // from the params after each, which is why the same request is noticed a second time.
  await open({ type: 'computer', takeover: true });
  expect(signal()).toEqual({ takeover: true, n: 2 });
  expect(drawer().tabs[0]?.params).toEqual({});
});
