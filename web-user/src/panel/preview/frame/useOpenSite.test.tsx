import type { Session } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '../../../testing/fakeSessionApp.ts';
import { useOpenSite } from './useOpenSite.ts';

initI18n({ initial: 'en' });
const SERVER = 'http://0.0.0.0:3000/a';

function reach(record: Partial<Session>) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'preview.OpenSite': () => ({ url: 'https://site.example/' }),
      'preview.ListPorts': () => ({ ports: [{ port: 3000 }], previews: [] }),
    },
  });
  const openExternal = vi.fn();
  const caps = { ...app.platform.caps, isClient: true };
  const registeredDevice = { current: () => 'mine', onChange: () => () => {} };
  const platform = { ...app.platform, caps, openExternal, registeredDevice };
  const run = vi.fn();
  const session = fakeSession({ project_id: 'p1', ...record });
  const { result } = renderHook(() => useOpenSite(session, { run }), {
    wrapper: ({ children }: { children: ReactNode }) => (
      <AppServicesProvider value={{ ...app, platform } as typeof app}>
        {children}
      </AppServicesProvider>
    ),
  });
  return { access: result.current, run, openExternal, asked: () => bodiesOf('preview.OpenSite') };
}

const onDevice = (id: string) => ({ control_side: 'local', control_device_id: id }) as const;

it('reaches what the cloud server serves through the service', async () => {
  const { access, run, openExternal, asked } = reach({});
  expect(await access.openSite(3000, '/a', true)).toBe('https://site.example/');
  access.openInBrowser(SERVER);
  await vi.waitFor(() => expect(openExternal.mock.calls).toEqual([['https://site.example/']]));
  const request = { project_id: 'p1', port: 3000, path: '/a' };
  expect(asked()).toEqual([{ ...request, frame: true }, request]);

  expect(await access.restart?.listening?.(3000)).toBe(true);
  access.restart?.ask?.(3000, 'localhost:3000/a?b', () => {});
  expect(run.mock.calls[0]![0]).toContain('the dev server at localhost:3000 isn’t running');
});

it.each<[string, Partial<Session>, object]>([
  ['this computer', onDevice('mine'), { direct: true, unavailable: undefined }],
  ['another computer', onDevice('other'), { direct: false, restart: undefined }],
])('opens what %s serves by its own address', (_name, record, expected) => {
  const { access, openExternal, asked } = reach(record);
  expect(access).toMatchObject(expected);
  access.openInBrowser(SERVER);
  expect([openExternal.mock.calls, asked()]).toEqual([[['http://127.0.0.1:3000/a']], []]);
});
