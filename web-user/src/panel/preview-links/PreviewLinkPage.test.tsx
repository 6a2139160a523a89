/*
 * Checks where a preview link leads when it is opened as a page of its own. openLink renders the
 * page at an address within a router, with a faked backend and platform, and returns mocks and
 * records of each way out: leaving the document, the external browser, and a route within the app.
 * The tests vary `isClient` and the backend's answers, then compare which way was taken and what
 * was asked of the backend.
 */
import { ApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { StrictMode } from 'react';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { PreviewLinkPage } from './PreviewLinkPage.tsx';

initI18n({ initial: 'en' });

const SITE = 'https://3000-x.preview.example/docs';
const openSite = { 'preview.OpenSite': () => ({ url: SITE }) };
/**
 * Thrown within a fake answer, this stands for a backend that is down.
 */
const fail = () => {
  throw new ApiError('UNAVAILABLE', 'down', 503);
};

function openLink(
  link: string,
  { isClient, answers = {} }: FakeSessionAppOptions & { isClient: boolean },
) {
  // A test's own answers are spread last, so they replace the default for OpenSite.
  const { app, bodiesOf } = startFakeSessionApp({ answers: { ...openSite, ...answers } });
  const openExternal = vi.fn();
  const caps = { ...app.platform.caps, isClient };
  const platform = { ...app.platform, openExternal, caps };
  // Passed in as a prop, so the address can be checked without the document going there.
  const leaveTo = vi.fn();
  const place: { path?: string; state?: unknown } = {};
  // Stands outside the routes, so it still reports the location after the page has navigated away
  // and been unmounted.
  function Place() {
    const { pathname, state } = useLocation();
    Object.assign(place, { path: pathname, state });
    return null;
  }
  // StrictMode runs effects twice on mounting in development, so a request sent unguarded from an
  // effect would be counted twice.
  render(
    <StrictMode>
      <MemoryRouter initialEntries={[link]}>
        <PlatformProvider platform={platform}>
          <AppServicesProvider value={{ ...app, platform }}>
            <ShellContextProvider value={{} as ShellValue}>
              <Place />
              <Routes>
                <Route
                  path="p/:projectId/preview"
                  element={<PreviewLinkPage leaveTo={leaveTo} />}
                />
                <Route path="*" element={null} />
              </Routes>
            </ShellContextProvider>
          </AppServicesProvider>
        </PlatformProvider>
      </MemoryRouter>
    </StrictMode>,
  );
  return { openExternal, leaveTo, place, asked: () => bodiesOf('preview.OpenSite') };
}

const LINK = '/p/p1/preview?port=3000&path=/docs&title=Docs';
const REQUEST = { project_id: 'p1', port: 3000, path: '/docs' };

it('leads the browser on to the site, and asks for it once', async () => {
  const { leaveTo, openExternal, asked } = openLink(LINK, { isClient: false });
  await screen.findByText('Redirecting to preview…');
  expect([leaveTo.mock.calls, openExternal.mock.calls]).toEqual([[[SITE]], []]);
  expect(asked()).toEqual([REQUEST]);
});

/**
 * The order matters: 'first' comes before 'server', so taking simply the first usable chat would
 * fail the case where 'server' serves the site. The archived and the standalone one stand ahead of
 * both and must be passed over.
 */
const sessions = [
  fakeSession({ session_id: 'old', state: 'archived' }),
  fakeSession({ session_id: 'alone', standalone: true }),
  fakeSession({ session_id: 'first' }),
  fakeSession({ session_id: 'server' }),
];
/**
 * Gives an answer in which the given session holds port 3000, the port of LINK.
 */
const servedBy = (session_id: string) => () => ({
  previews: [],
  ports: [{ port: 3000, protocol: 'http', session_id }],
});

it.each([
  { ports: servedBy('server'), opened: 'server', why: 'serves the site' },
  { ports: servedBy('old'), opened: 'first', why: 'can show it, when the one that serves is gone' },
  { ports: fail, opened: 'first', why: 'can show it, when nobody knows who serves' },
])('opens in the app beside the chat that $why', async ({ ports, opened }) => {
  const { place, asked } = openLink(LINK, {
    isClient: true,
    answers: { 'preview.ListPorts': ports, 'session.ListSessions': () => ({ sessions }) },
  });
  await waitFor(() => expect(place.path).toBe(`/sessions/${opened}`));
  // The target travels in the navigation state, without the project, since the chat already
  // belongs to one.
  expect(place.state).toEqual({ openPreview: { port: 3000, path: '/docs', title: 'Docs' } });
  // No public address is needed for a site shown within the app.
  expect(asked()).toEqual([]);
});

// Also a client, but with no chat to go to it falls back to asking for the site's address and
// handing it to the platform.
it('opens the system browser when the project has no chat to show it beside', async () => {
  const { openExternal } = openLink(LINK, {
    isClient: true,
    answers: { 'session.ListSessions': () => ({ sessions: [] }) },
  });
  await screen.findByText('Preview opened in your browser.');
  expect(openExternal.mock.calls).toEqual([[SITE]]);
});

it('says why a site can’t be opened, and tries again', async () => {
  // Only the first call fails; the one after Retry gets the default answer.
  const answer = vi.fn(openSite['preview.OpenSite']).mockImplementationOnce(fail);
  const { leaveTo } = openLink(LINK, { isClient: false, answers: { 'preview.OpenSite': answer } });
  fireEvent.click(await screen.findByRole('button', { name: 'Retry' }));
  await waitFor(() => expect(leaveTo.mock.calls).toEqual([[SITE]]));
});

it('asks nothing for a link without a port', () => {
  const { asked } = openLink('/p/p1/preview', { isClient: false });
  // Looked up without waiting: the alert has to be there from the first render, as no request
  // comes before it.
  screen.getByRole('alert');
  expect(asked()).toEqual([]);
});
