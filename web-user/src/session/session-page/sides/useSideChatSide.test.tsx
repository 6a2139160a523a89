import { createStores } from '@qd/core/stores/index.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useSessionDrawer } from '#panel/session-drawer/index.ts';
import { useSideChatSide } from './useSideChatSide.ts';

it('floats over one pane at a time, whatever stands in the drawer of a page alone', () => {
  const stores = createStores();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AppServicesProvider value={{ stores } as AppServices}>{children}</AppServicesProvider>
  );
  const renderPage = (sessionId: string, isPane: boolean) =>
    renderHook(
      () => {
        const drawer = useSessionDrawer(sessionId, !isPane);
        return useSideChatSide({ sessionId, isPane, drawer, menuButton: { current: null } });
      },
      { wrapper },
    ).result;
  const pages = [renderPage('s1', true), renderPage('s2', true), renderPage('s3', false)];
  const toggle = (index: number) => {
    act(() => pages[index]?.current.toggle());
    return pages.map(({ current }) => current.isOpen);
  };
  expect([toggle(2), toggle(0), toggle(1), toggle(1)]).toEqual([
    [false, false, true],
    [true, false, true],
    [false, true, true],
    [false, false, true],
  ]);
});
