import type { Session } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { previewStore } from '#panel/preview/model/index.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { usePreviewOpener } from './usePreviewOpener.ts';

afterEach(() => previewStore.reset());

const SITE = { port: 3000, path: '/x' };

function setUp(
  record: Partial<Session>,
  { url = 'https://site.example/x', hasPanel = true, isClient = false } = {},
) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: { 'preview.OpenSite': () => ({ url }) },
  });
  const openExternal = vi.fn();
  const { caps } = app.platform;
  const platform = { ...app.platform, openExternal, caps: { ...caps, isClient } };
  const page = { opener: window, close: vi.fn(), location: { replace: vi.fn() } };
  vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window);
  const showPreview = vi.fn();
  const session = fakeSession({ session_id: 's1', project_id: 'p1', ...record });
  const { result } = renderHook(
    () => usePreviewOpener(session, hasPanel ? showPreview : undefined),
    {
      wrapper: ({ children }: { children: ReactNode }) => (
        <AppServicesProvider value={{ ...app, platform }}>{children}</AppServicesProvider>
      ),
    },
  );
  const open = (external = false) => result.current!.open(SITE, { external });
  return { open, page, openExternal, showPreview, asked: () => bodiesOf('preview.OpenSite') };
}

it('shows a site of the project in the panel', async () => {
  const { open, showPreview, asked } = setUp({});
  await open();
  expect(previewStore.get('s1').pv.cur).toBe('http://localhost:3000/x');
  expect([showPreview.mock.calls.length, asked()]).toEqual([1, []]);
});

it.each([
  { url: 'https://site.example/x', opened: [['https://site.example/x']], closed: 0 },
  { url: 'javascript:alert(1)', opened: [], closed: 1 },
])('leads its new window to $url only if that is safe', async ({ url, opened, closed }) => {
  const { open, page, asked } = setUp({}, { url, hasPanel: false });
  await open();
  expect(asked()).toEqual([{ project_id: 'p1', ...SITE }]);
  expect(page.location.replace.mock.calls).toEqual(opened);
  expect([page.opener, page.close.mock.calls.length]).toEqual([null, closed]);
});

it('opens what another computer serves by its local address, in a browser', async () => {
  const { open, openExternal, showPreview, asked } = setUp({
    control_side: 'local',
    control_device_id: 'other',
  });
  await open();
  expect(openExternal.mock.calls).toEqual([['http://localhost:3000/x']]);
  expect([showPreview.mock.calls, asked()]).toEqual([[], []]);
});
