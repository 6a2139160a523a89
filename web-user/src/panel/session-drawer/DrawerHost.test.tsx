import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useRef, type ReactNode } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { expect, it } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { HOME_DRAWER_KEY } from '#app/drawer/index.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '../../testing/fakePlatform.ts';
import { DrawerHost } from './DrawerHost.tsx';
import { registerDrawerTab } from './drawerTabKinds.tsx';

initI18n({ initial: 'en' });

it('offers nothing of a session before there is one, but the way to the cloud server', () => {
  const parts = { registries: createRegistries<ReactNode>(), stores: createStores() };
  const app = { ...parts, bus: createCommandBus() } as Partial<AppServices> as AppServices;
  function Page() {
    const host = useRef<HTMLDivElement>(null);
    return (
      <div ref={host} title={useLocation().pathname}>
        <DrawerHost hostRef={host} />
      </div>
    );
  }
  render(
    <MemoryRouter>
      <PlatformProvider platform={fakePlatform()}>
        <AppServicesProvider value={app}>
          <Page />
        </AppServicesProvider>
      </PlatformProvider>
    </MemoryRouter>,
  );
  const isOffered = (name: string) => screen.getByRole('button', { name }).matches(':enabled');
  const names = ['Changes', 'Files', 'Browser', 'Cloud server'];

  act(() => parts.stores.drawer.setOpen(HOME_DRAWER_KEY, true));
  expect(names.filter(isOffered)).toEqual([]);
  act(() => void registerDrawerTab(app, 'computer', () => null));
  expect(names.filter(isOffered)).toEqual(['Cloud server']);
  fireEvent.click(screen.getByRole('button', { name: 'Cloud server' }));
  screen.getByTitle('/computer');
  screen.getByRole('button', { name: 'Show right panel' });
});
