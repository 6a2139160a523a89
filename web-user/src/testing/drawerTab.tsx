/*
 * Draws one drawer tab over a fake session app, and lets a test change it from two sides. `open`
 * goes through the drawer store, which `Tab` follows, and `tell` draws the page again with another
 * session context. The rest of the fake app is returned along with them.
 */
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { selectDrawer } from '@qd/core/stores/drawer.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { render } from '@testing-library/react';
import type { ComponentType } from 'react';
import { MemoryRouter } from 'react-router';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { FilesProvider } from '#panel/changes/index.ts';
import {
  SessionDrawerContextProvider,
  type SessionDrawerContext,
} from '#panel/session-drawer/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from './fakeSessionApp.ts';

/** A tab in the drawer of session `s1`, whose project `p1` answers what the test says. */
export function renderDrawerTab(
  type: string,
  View: ComponentType<DrawerTabProps>,
  answers: FakeSessionAppOptions['answers'],
  given: Partial<SessionDrawerContext> = {},
) {
  const fake = startFakeSessionApp({ answers });
  const { app } = fake;
  const open = (params: DrawerTabProps['params'] = {}) =>
    app.stores.drawer.openTab('s1', { id: type, type, params });
  // The tab is put in the store before the first render, so `Tab` doesn't begin with an empty
  // drawer.
  open();

  // Made once per call and not once per render, so React sees the same component when `tell` draws
  // again, and the view keeps its state.
  function Tab({ context }: { context: SessionDrawerContext }) {
    const { tabs } = useStore(app.stores.drawer, selectDrawer('s1'));
    const params = tabs[0]?.params ?? {};
    return (
      <SessionDrawerContextProvider value={context}>
        <View sessionId="s1" tabId={type} params={params} active />
      </SessionDrawerContextProvider>
    );
  }

  // Each call starts again from these values and `given`, so what one `tell` says is gone with the
  // next. After `tell({ refreshKey: 1 })`, `tell({ projectName: 'x' })` has `refreshKey` 0 again,
  // unless `given` sets it.
  const contextWith = (fields: Partial<SessionDrawerContext>): SessionDrawerContext => ({
    sessionId: 's1',
    sess: fakeSession({ session_id: 's1', project_id: 'p1' }),
    projectName: 'shop',
    refreshKey: 0,
    agents: { face: () => ({}), render: () => null, items: () => [] },
    serverOpen: { takeover: false, n: 0 },
    ask: { why: 'busy' },
    hide: () => {},
    showChanges: () => {},
    onClosePreview: () => {},
    ...given,
    ...fields,
  });
  const page = (fields: Partial<SessionDrawerContext>) => (
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <FilesProvider call={app.api.call}>
          <MemoryRouter>
            <div style={{ position: 'fixed', inset: 0, display: 'flex' }}>
              <Tab context={contextWith(fields)} />
            </div>
          </MemoryRouter>
        </FilesProvider>
      </AppServicesProvider>
    </PlatformProvider>
  );
  const { rerender } = render(page({}));
  return {
    ...fake,
    /** Opens the tab again, as other views do. */
    open,
    /** The session's page tells something else. */
    tell: (fields: Partial<SessionDrawerContext>) => rerender(page(fields)),
  };
}
