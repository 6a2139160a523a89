/*
 * Runs the session drawer in a real browser page, with real stores and a real command bus around a
 * fake platform. `renderPage` builds a small page for session `s1` and returns ways to read the
 * current handle, the stores and the tabs shown. The tests change state through the handle, the
 * stores or user events, then check that the others have followed. They cover previews, the menu,
 * the list of changes, focus, the notice of a hidden request, and the hook without a drawer.
 */
import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { setLocalPendingCounts } from '@qd/core/stores/approvals.ts';
import { selectDrawer } from '@qd/core/stores/drawer.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, renderHook, screen, within } from '@testing-library/react';
import { useEffect, useRef, type ReactNode } from 'react';
import { beforeEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { previewStore } from '../preview/model/index.ts';
import { fakePlatform } from '../../testing/fakePlatform.ts';
import { useSessionDrawerContext } from './context.ts';
import { registerDrawerTab } from './drawerTabKinds.tsx';
import { SessionPageDrawer, type SessionPageDrawerProps } from './SessionPageDrawer.tsx';
import { useSessionDrawer, type DrawerHandle } from './useSessionDrawer.ts';

initI18n({ initial: 'en' });
// The preview store is one object for the whole module, unlike the stores from `createApp`.
// Without the reset, previews of `s1` would carry over, and the tests count on the first being
// number 1.
beforeEach(() => {
  localStorage.clear();
  previewStore.reset();
});

const platform = fakePlatform();

/**
 * Builds only the services that the drawer needs here. The cast hides that from the type checker:
 * a component that reads some other service gets undefined.
 */
function createApp() {
  const app = {
    platform,
    registries: createRegistries<ReactNode>(),
    stores: createStores(),
    bus: createCommandBus(),
  };
  // `showChanges` with a path goes over the bus. If `drawer.open` were not registered, it would
  // fall back to the plain list and the path would be lost.
  registerDrawerCommands({ ...app, caps: () => platform.caps });
  return app as Partial<AppServices> as AppServices;
}

function Providers({ app, children }: { app: AppServices; children: ReactNode }) {
  return (
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={app}>{children}</AppServicesProvider>
    </PlatformProvider>
  );
}

/** The page of session `s1`, with changes and previews in its drawer. */
function renderPage(props: Partial<SessionPageDrawerProps> = {}) {
  const app = createApp();
  // A stand for the real list: its label shows the `path` that the tab was given, and a click asks
  // the session's context for `a.ts`.
  registerDrawerTab(app, 'changes', ({ sessionId, params }) => {
    const context = useSessionDrawerContext(sessionId);
    return (
      <button onClick={() => context?.showChanges('a.ts')}>{`At ${String(params.path)}`}</button>
    );
  });
  registerDrawerTab(app, 'preview', () => <p>The previews</p>);

  // Refreshed after each render. Tests call `drawer()` again after each `act`, since a handle kept
  // from before would still hold the old state.
  const latest: { drawer?: DrawerHandle } = {};
  function Page() {
    const host = useRef<HTMLDivElement>(null);
    const drawer = useSessionDrawer('s1', true);
    useEffect(() => {
      latest.drawer = drawer;
    });
    return (
      <div ref={host} style={{ position: 'fixed', inset: 0, display: 'flex' }}>
        <div className="page-main" data-testid="page">
          <textarea data-kb="composer" aria-label="Message" />
        </div>
        <SessionPageDrawer
          sess={fakeSession({ session_id: 's1' })}
          drawer={drawer}
          hostRef={host}
          projectName="shop"
          refreshKey={0}
          agents={{ face: () => ({}), render: () => null, items: () => [] }}
          serverOpen={{ takeover: false, n: 0 }}
          ask={{ why: 'busy' }}
          sideChatOk
          onClosePreview={() => undefined}
          {...props}
        />
      </div>
    );
  }
  render(
    <Providers app={app}>
      <Page />
    </Providers>,
  );
  return {
    drawer: () => latest.drawer!,
    store: app.stores.drawer,
    approvals: app.stores.approvals,
    tabNames: () => screen.queryAllByRole('tab').map((tab) => tab.getAttribute('aria-label')),
    shownTab: () => screen.getByRole('tab', { selected: true }).getAttribute('aria-label'),
  };
}

const activePreview = () => previewStore.get('s1').pv.active;

// Checks both directions between the drawer's tabs and `previewStore`: a click on a tab selects
// its preview, and a selection in the store brings the tab to the front.
it('has one tab for each preview, and the same one in front, whoever chooses it', () => {
  const { drawer, tabNames, shownTab } = renderPage();
  act(() => previewStore.open('s1', 'http://localhost:3000/a', 'Shop'));
  // A preview opened while the drawer is closed adds no tab; both appear once the drawer has
  // turned to the previews.
  expect(tabNames()).toEqual([]);
  act(() => drawer().setSide('preview'));
  act(() => previewStore.open('s1', 'http://localhost:4000/'));
  expect(tabNames()).toEqual(['localhost:3000/a', 'localhost:4000']);

  fireEvent.click(screen.getByRole('tab', { name: 'localhost:3000/a' }));
  expect(activePreview()).toBe(1);
  act(() => previewStore.selectTab('s1', 2));
  expect([shownTab(), activePreview()]).toEqual(['localhost:4000', 2]);

  // Preview 2 is closed from the drawer, which leaves number 1 in front. Number 1 is then closed
  // from the store, and losing its last tab closes the drawer too.
  fireEvent.click(screen.getByRole('button', { name: 'Close localhost:4000' }));
  expect([shownTab(), activePreview()]).toEqual(['localhost:3000/a', 1]);
  act(() => void previewStore.closeTab('s1', 1));
  expect(drawer().state).toMatchObject({ open: false, tabs: [] });
});

it('opens a blank preview from the menu, and offers nothing that the session can’t have', () => {
  const { drawer } = renderPage({ sess: fakeSession({ session_id: 's1', standalone: true }) });
  act(() => drawer().setSide('preview'));
  fireEvent.click(screen.getByRole('button', { name: 'New tab' }));
  const items = within(screen.getByRole('menu')).getAllByRole('menuitem');
  // Changes and files are refused because the session is standalone. The cloud server and the side
  // chat are disabled because their kinds aren't registered here, although `sideChatOk` is true.
  // Only the browser is left.
  const offered = items.filter((item) => !item.matches(':disabled, [aria-disabled="true"]'));
  expect(offered.map(({ textContent }) => textContent)).toEqual(['Browser']);
  fireEvent.click(offered[0]!);
  expect(drawer().state.activeTabId).toBe('preview:1');
  // `toMatchObject` compares the length of arrays, so this also proves that the click made exactly
  // one preview, with no address yet.
  expect(previewStore.get('s1')).toMatchObject({ focusAddr: 1, pv: { tabs: [{ cur: null }] } });
});

it('leads a tab to a file of the changes', async () => {
  const { drawer } = renderPage();
  act(() => drawer().toggleSide('changes'));
  expect(drawer().side).toBe('changes');
  // The path travels through a bus call that returns a promise, so `act` is awaited to let the tab
  // receive it.
  await act(async () => {
    fireEvent.click(screen.getByRole('button', { name: 'At undefined' }));
  });
  screen.getByRole('button', { name: 'At a.ts' });
  act(() => drawer().toggleSide('changes'));
  expect(drawer().side).toBeNull();
});

it('keeps the focus out of a page that it covers, and gives it back', async () => {
  // The size must count as a wide layout. In a narrow one the open drawer would cover the page at
  // once, and the first check of `inert` would fail.
  await page.viewport(1000, 600);
  const { drawer, store } = renderPage();
  const message = screen.getByRole('textbox', { name: 'Message' });
  message.focus();
  act(() => store.setLayoutWidth(400));
  act(() => drawer().open('changes'));
  expect(screen.getByTestId('page').inert).toBe(false);

  act(() => store.setLayoutMaximized(true));
  expect(screen.getByTestId('page').inert).toBe(true);
  // The focus was in the page when it became covered, so it moves to the selected tab and the
  // message field is remembered.
  expect(document.activeElement).toBe(screen.getByRole('tab'));
  screen.getByRole('button', { name: 'At undefined' }).focus();
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  // Escape ends full screen but keeps the drawer open at its width of 400. The focus stays on the
  // button in the drawer, and the message field is still remembered.
  expect(store.getState().layout).toEqual({ maximized: false, width: 400 });
  expect(screen.getByTestId('page').inert).toBe(false);

  // Delete closes the only tab and with it the drawer. The focused element goes out of use, so the
  // focus returns to the field where it was before the page was covered.
  fireEvent.keyDown(screen.getByRole('tab'), { key: 'Delete' });
  expect(drawer().state.open).toBe(false);
  expect(document.activeElement).toBe(message);
});

it('tells of what is asked in a page that it covers, and leads there', async () => {
  await page.viewport(1000, 600);
  const { drawer, store, approvals } = renderPage();
  act(() => drawer().open('changes'));
  act(() => setLocalPendingCounts(approvals, { s1: 1 }));
  const hint = () => screen.queryByRole('button', { name: 'Needs your input' });
  // The request is already counted, but the page can be seen beside the drawer, so no notice is
  // due.
  expect(hint(), 'the page is in view').toBeNull();

  act(() => store.setLayoutMaximized(true));
  fireEvent.click(hint()!);
  expect(store.getState().layout?.maximized).toBe(false);
  expect(hint()).toBeNull();
});

it('only remembers the side where there is no drawer', () => {
  const app = createApp();
  const { result, rerender } = renderHook(({ key }) => useSessionDrawer(key, false), {
    initialProps: { key: 's1' },
    wrapper: ({ children }) => <Providers app={app}>{children}</Providers>,
  });
  act(() => result.current.toggleSide('side'));
  expect(result.current.side).toBe('side');
  // The side belongs to the key: `s2` starts with none, whatever was chosen for `s1`.
  rerender({ key: 's2' });
  expect(result.current.side).toBeNull();
  rerender({ key: 's1' });
  act(() => result.current.toggleSide('side'));
  // Without a drawer this must leave no trace: the side ends as null and the store gets no tab for
  // `s1`.
  act(() => result.current.open('changes'));
  expect(result.current.side).toBeNull();
  expect(selectDrawer('s1')(app.stores.drawer.getState()).tabs).toEqual([]);
});
