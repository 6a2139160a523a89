import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { useEffect, type ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import type { AppServices } from '../appServices.ts';
import { AppServicesProvider } from '../AppServicesProvider.tsx';
import { webCapsDefaults } from '../platform/webPlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { DrawerPanel, type DrawerPanelProps } from './DrawerPanel.tsx';
import { drawerTab, openDrawerTab, type DrawerTabType } from './drawerTabs.ts';

initI18n({ initial: 'en' });

const life = vi.fn();

function View({ tabId, active }: { tabId: string; active: boolean }) {
  useEffect(() => {
    life(`${tabId} begins`);
    return () => life(`${tabId} ends`);
  }, [tabId]);
  return `${tabId}${active ? ' is shown' : ''}`;
}

/** Changes and files are registered; the other kinds of tabs are not. */
function renderPanel(tabs: DrawerTabType[], props: Partial<DrawerPanelProps> = {}) {
  life.mockClear();
  const registries = createRegistries<ReactNode>();
  for (const type of ['changes', 'files']) {
    registries.drawerTabs.register({
      id: type,
      type,
      label: type,
      icon: 'no such icon',
      view: View,
    });
  }
  const app = { registries, stores: createStores(), bus: createCommandBus() };
  registerDrawerCommands({ ...app, caps: () => webCapsDefaults({}) });
  const store = app.stores.drawer;
  for (const type of tabs) openDrawerTab(store, 's1', drawerTab(type));
  render(
    <AppServicesProvider value={app as Partial<AppServices> as AppServices}>
      <DrawerPanel sessionId="s1" {...props} />
    </AppServicesProvider>,
  );
  return store;
}

const tab = (name: string) => screen.getByRole('tab', { name });
const tabNames = () => screen.queryAllByRole('tab').map(({ dataset }) => dataset.tab);

it('makes a pane when it is first seen, and keeps it behind the others until its tab closes', () => {
  renderPanel(['changes', 'files']);
  fireEvent.click(tab('changes'));
  expect(screen.getByRole('tabpanel').textContent).toBe('changes is shown');
  fireEvent.click(tab('files'));
  fireEvent.click(screen.getByRole('button', { name: 'Close changes' }));
  expect(life.mock.calls.flat()).toEqual(['files begins', 'changes begins', 'changes ends']);
});

it('is used by keyboard alone', () => {
  const onCloseTab = vi.fn();
  renderPanel(['changes', 'files', 'computer'], { onCloseTab });
  const press = (key: string) => fireEvent.keyDown(document.activeElement!, { key });
  tab('computer').focus();

  press('ArrowRight');
  press('Enter');
  expect(screen.getByRole('tabpanel').dataset.tab).toBe('changes');
  press('Delete');
  expect(onCloseTab).toHaveBeenCalledWith(expect.objectContaining({ id: 'changes' }));
  expect(tabNames()).toEqual(['files', 'computer']);
  expect(document.activeElement).toBe(tab('files'));
});

it('says so when a tab has nothing to show here', () => {
  renderPanel(['computer']);
  expect(screen.getByRole('tabpanel').textContent).toBe('This tab isn’t available here');
});

it('opens what features offer, and marks the tab as new for a moment', async () => {
  renderPanel(['changes']);
  expect(tab('changes').className).not.toContain('nw');
  fireEvent.click(screen.getByRole('button', { name: 'New tab' }));
  await act(async () => {
    fireEvent.click(within(screen.getByRole('menu')).getByRole('menuitem', { name: 'files' }));
  });
  expect(tab('files').className).toBe('dw-tab on nw');
  await vi.waitFor(() => expect(tab('files').className).toBe('dw-tab on'));
});

it('gives the page its room back when the last tab closes in full screen', () => {
  const store = renderPanel(['files']);
  act(() => store.setLayoutWidth(500));
  fireEvent.click(screen.getByRole('button', { name: 'Full screen' }));
  expect(store.getState().layout).toMatchObject({ maximized: true });
  fireEvent.click(screen.getByRole('button', { name: 'Close files' }));
  expect(store.getState().layout).toEqual({ maximized: false, width: 500 });
});
