import type { Share } from '@qd/contracts/share.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { FilePreviewActions } from './FilePreviewActions.tsx';
import { SitePreviewCard } from './SitePreviewCard.tsx';

initI18n({ initial: 'en' });

function draw(page: ReactNode, answers: FakeSessionAppOptions['answers']) {
  const { app, bodiesOf } = startFakeSessionApp({ answers });
  const openExternal = vi.fn();
  const confirm = vi.fn(async () => true);
  const caps = { ...app.platform.caps, isClient: true };
  const platform = { ...app.platform, openExternal, confirm, caps };
  render(
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={{ ...app, platform }}>{page}</AppServicesProvider>
    </PlatformProvider>,
  );
  return { bodiesOf, openExternal, confirm };
}

const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));
const ports = [
  { port: 5173, protocol: 'http', name: 'Shop', process: 'node' },
  { port: 5432, protocol: 'tcp', process: 'postgres' },
  { port: 9000, protocol: 'unknown' },
];

it('lists the sites among the open ports', async () => {
  draw(<SitePreviewCard projectId="p1" />, { 'preview.ListPorts': () => ({ ports }) });
  const list = await screen.findByRole('list', { name: 'Listening ports' });
  const rows = within(list).getAllByRole('listitem');
  expect(rows.map(({ firstChild }) => firstChild?.textContent)).toEqual([
    'Shoplocalhost:5173 · HTTP · node',
    'localhost:9000localhost:9000 · UNKNOWN',
  ]);
});

it('shares a site, and marks a link for the owner alone', async () => {
  const { bodiesOf } = draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports }),
    'preview.CreateShare': (body) => ({ ...body, share_url: 'https://s-1.example/' }),
    'preview.OpenSite': () => ({ url: 'https://5173-x.example/?__qd_preview=mark' }),
  });
  await press('Share port 5173');
  const days = screen.getByRole('spinbutton', { name: 'Expires in (days)' });
  fireEvent.change(days, { target: { value: '31' } });
  await press('Create link');
  screen.getByText('Choose an expiry from 1 to 30 days.');
  expect(bodiesOf('preview.CreateShare')).toEqual([]);

  fireEvent.change(days, { target: { value: '30' } });
  await press('Who can access: Anyone with the link');
  fireEvent.click(screen.getByRole('option', { name: 'Only me' }));
  await press('Create link');
  const link = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Share link' });
  expect(link.value).toBe('https://s-1.example/?__qd_preview=mark');
  const target = { project_id: 'p1', kind: 'site', port: 5173 };
  expect(bodiesOf('preview.CreateShare')).toEqual([
    { ...target, scope: 'self', expires_in_days: 30 },
  ]);
});

it('stays open while a link is made: it can be seen only once', async () => {
  const answer = Promise.withResolvers<Partial<Share>>();
  draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports }),
    'preview.CreateShare': () => answer.promise,
  });
  await press('Share port 5173');
  await press('Create link');
  await userEvent.keyboard('{Escape}');
  await press('Cancel');
  await act(async () => answer.resolve({ scope: 'link', share_url: 'https://s-1.example/' }));
  const link = await screen.findByRole<HTMLInputElement>('textbox', { name: 'Share link' });
  expect(link.value).toBe('https://s-1.example/');
});

it('ends a share once the user agrees, and offers another for one that is over', async () => {
  const share = (share_id: string, fields: Partial<Share>): Share => ({
    ...{ share_id, kind: 'site', target: 8080, scope: 'link', status: 'active' },
    ...{ expires_at: '2027-01-06T12:00:00Z', ...fields },
  });
  let items = [
    share('s1', {}),
    share('s2', { kind: 'file', target: 'a/b.html', status: 'expired' }),
  ];
  const { bodiesOf, confirm } = draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports: [] }),
    'preview.ListShares': () => ({ items }),
    'preview.RevokeShare': () => {
      items = items.map((item) => (item.share_id === 's1' ? { ...item, status: 'revoked' } : item));
    },
  });
  await press('My shares');
  confirm.mockResolvedValueOnce(false);
  await press('Revoke');
  await press('Revoke');
  await screen.findByText('Revoked');
  expect(bodiesOf('preview.RevokeShare')).toEqual([{ share_id: 's1' }]);
  expect(screen.queryByRole('button', { name: 'Revoke' })).toBeNull();

  await press('Share again');
  expect(screen.getByRole('dialog', { name: 'Share' }).textContent).toContain('a/b.html');
});

it('shows a site once its own frame says that it is there', async () => {
  draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports }),
    'preview.OpenSite': () => ({ url: 'http://site.localhost:1/shell' }),
  });
  await press('Open · Preview port 5173');
  // Until the page listens to the frame, which is a moment after it has drawn it.
  await act(async () => {});
  const frame = screen.getByTitle<HTMLIFrameElement>('Preview: localhost:5173');
  const state = () => screen.getByTestId('site-preview').dataset.state;
  const data = { type: 'qd-preview', v: 1, kind: 'location', cross_origin: true };
  const send = (origin: string, source: Window | null) =>
    fireEvent(window, new MessageEvent('message', { data, origin, source }));
  send('http://evil.localhost:1', frame.contentWindow);
  send('http://site.localhost:1', window);
  expect(state()).toBe('preparing');
  send('http://site.localhost:1', frame.contentWindow);
  expect(state()).toBe('ready');
});

it('opens the links of a site that want a window, one at a time, and closes with its Escape', async () => {
  const { openExternal } = draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports }),
    'preview.OpenSite': () => ({ url: 'http://site.localhost:1/shell' }),
  });
  await press('Open · Preview port 5173');
  await act(async () => {});
  const source = screen.getByTitle<HTMLIFrameElement>('Preview: localhost:5173').contentWindow;
  const send = (message: object) => {
    const data = { type: 'qd-preview', v: 1, ...message };
    fireEvent(
      window,
      new MessageEvent('message', { data, origin: 'http://site.localhost:1', source }),
    );
  };
  send({ kind: 'open_window', url: 'https://docs.example/' });
  send({ kind: 'open_window', url: 'https://docs.example/again' });
  expect(openExternal.mock.calls).toEqual([['https://docs.example/']]);
  send({ kind: 'key', key: 'Escape' });
  await waitFor(() => expect(screen.queryByTestId('site-preview')).toBeNull());
});

it('never frames a site on the interface’s own origin', async () => {
  draw(<SitePreviewCard projectId="p1" />, {
    'preview.ListPorts': () => ({ ports }),
    'preview.OpenSite': () => ({ url: `${window.location.origin}/shell` }),
  });
  await press('Open · Preview port 5173');
  await screen.findByText('This site can’t be shown in the app');
  expect(screen.queryByTitle('Preview: localhost:5173')).toBeNull();
});

it('opens a file in the browser, or says why it can’t', async () => {
  const answer = vi.fn(() => ({ url: 'https://files.example/a.html' }));
  answer.mockImplementationOnce(() => {
    throw new ApiError('ENV_NOT_READY', '', 409, {
      code: 'ENV_NOT_READY',
      details: { reason: 'runtime_outdated' },
    });
  });
  const { openExternal } = draw(<FilePreviewActions projectId="p1" path="a.html" />, {
    'preview.OpenFile': answer,
  });
  await press('Preview file');
  await screen.findByText(/runtime is out of date/);
  await press('Preview file');
  await waitFor(() => expect(openExternal.mock.calls).toEqual([['https://files.example/a.html']]));
});
