/*
 * Runs preview tabs against the real store, with a stubbed service and, for native views, a fake
 * host. `show` opens an address in session 's1', draws its tabs and returns helpers: `tell` posts
 * messages as the framed page would, `pass` moves the clock. Results are read from the store, from
 * the spies and from the text on the screen. Screens are recognised by their English words, hence
 * the fixed language.
 */
import type { PreviewHostPort } from '@qd/core/platform/ports.ts';
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '../../../testing/fakePlatform.ts';
import { PREVIEW_LOAD_TIMEOUT_MS, previewStore, usePreviewState } from '../model/index.ts';
import { PreviewTabFrame, type PreviewTabFrameProps } from './PreviewTabFrame.tsx';

initI18n({ initial: 'en' });
const ORIGIN = 'http://3000-x.preview.localhost:9';

// Store and localStorage outlive a test. Later expectations name the first tab 1, as in 's1:1', so
// each test has to begin with an empty store.
beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  previewStore.reset();
});

async function show(
  url: string,
  { host, ...given }: Partial<PreviewTabFrameProps> & { host?: PreviewHostPort } = {},
) {
  const openSite = vi.fn(async () => `${ORIGIN}/shell`);
  const bridge = { register: vi.fn(), onAnnotatable: vi.fn(), onEvent: vi.fn() };
  const props = { openSite, bridge, direct: false, onExt: () => {}, onView: () => {}, ...given };
  // Reads the tabs from the store, so that going, stepping and reloading reach the frame as new
  // props.
  function Tabs() {
    const { pv } = usePreviewState('s1');
    return pv.tabs.map((tab) => (
      <PreviewTabFrame key={tab.id} {...props} sessionId="s1" tab={tab} active />
    ));
  }
  previewStore.open('s1', url);
  render(
    <PlatformProvider platform={fakePlatform(host && { previewHost: host })}>
      <Tabs />
    </PlatformProvider>,
  );
  // Lets the promise of `openSite` settle. Before that there is no address for the iframe, and
  // `tell` would have no window to speak for.
  await act(async () => {});

  // Looked up at each call, because a new opening puts another iframe in place of the old one.
  const frame = () => document.querySelector('iframe');
  /** As the service's page in the frame would, or somebody else. */
  const tell = (kind: string, fields: object, source = frame()?.contentWindow) =>
    act(async () => {
      const data = { type: 'qd-preview', v: 1, kind, ...fields };
      // Origin and source both match the frame by default. A test that passes another source plays
      // a foreign window with the right origin.
      window.dispatchEvent(new MessageEvent('message', { data, origin: ORIGIN, source }));
    });
  // The async variant also lets promises settle between timers, which a reopening through
  // `openSite` needs.
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  return { openSite, bridge, frame, tell, pass };
}

const isDown = () => screen.queryByText(/^Can’t connect/) !== null;
const cur = () => previewStore.get('s1').pv.cur;

it('goes back past a page that has only led elsewhere', async () => {
  const { tell, openSite } = await show('http://localhost:3000/');
  // In place of the frame's window, which takes no spy once its address has failed to load.
  const { port1: page } = new MessageChannel();
  const post = vi.spyOn(page, 'postMessage').mockReturnValue();
  vi.spyOn(HTMLIFrameElement.prototype, 'contentWindow', 'get').mockReturnValue(page as never);
  await tell('status', { status: 'ok' });
  await tell('location', { path: '/' });
  // An address on the same server goes to the open page as a message, so `openSite` isn't called
  // again.
  act(() => previewStore.go('s1', 'http://localhost:3000/old'));
  const message = { type: 'qd-preview', v: 1, kind: 'navigate', path: '/old' };
  expect(post.mock.calls).toEqual([[message, ORIGIN]]);
  // '/new' is where '/old' has led, and it adds no step of its own. From '/next', two steps back
  // therefore give '/old' and then '/'.
  await tell('location', { path: '/new' });
  await tell('location', { path: '/next' });

  const way = [cur()];
  for (let step = 0; step < 2; step += 1) {
    act(() => previewStore.step('s1', -1));
    way.push(cur());
  }
  expect(way.map((url) => new URL(url!).pathname)).toEqual(['/next', '/old', '/']);
  expect(openSite).toHaveBeenCalledTimes(1);
});

it('shows a page that comes after the time is up', async () => {
  const { tell, pass } = await show('http://localhost:3000/');
  // The server answers but no page reports its location, so the time still runs out. The late
  // location then lifts the down screen.
  await tell('status', { status: 'ok' });
  await pass(PREVIEW_LOAD_TIMEOUT_MS);
  expect(isDown()).toBe(true);
  await tell('location', { path: '/' });
  expect(isDown()).toBe(false);

  // What was said of the server itself stands.
  await tell('status', { status: 'unreachable' });
  await tell('location', { path: '/' });
  expect(isDown()).toBe(true);
});

// Three openings in all: the first two timeouts each open the frame again, and the third shows the
// down screen.
it('opens a silent frame twice more before it gives up', async () => {
  const { pass, openSite } = await show('http://localhost:3000/');
  await pass(PREVIEW_LOAD_TIMEOUT_MS);
  screen.getByText('Preparing a secure connection…');
  await pass(PREVIEW_LOAD_TIMEOUT_MS);
  await pass(PREVIEW_LOAD_TIMEOUT_MS);
  expect([openSite.mock.calls.length, isDown()]).toEqual([3, true]);
});

it('listens to the page in its own frame alone', async () => {
  const { tell, bridge } = await show('http://localhost:3000/');
  // Right origin, wrong window: neither the address nor the bridge may notice. The same key from
  // the frame arrives with tab 1 and port 3000.
  await tell('location', { path: '/forged' }, window);
  await tell('key', { key: 'Escape' }, window);
  expect([cur(), bridge.onEvent.mock.calls]).toEqual(['http://localhost:3000/', []]);
  await tell('key', { key: 'Escape' });
  expect(bridge.onEvent.mock.calls).toEqual([[1, 3000, { kind: 'key', key: 'Escape' }]]);
});

// The address comes from the service here, not from the user, so it has to be checked after
// `openSite` has answered.
it('never frames the interface’s own origin, whoever hands it out', async () => {
  const openSite = async () => `${window.location.origin}/shell`;
  const { frame } = await show('http://localhost:3000/', { openSite });
  expect(frame()).toBeNull();
  screen.getByText('This site can’t be shown in the panel');
});

function fakeHost() {
  const listeners: ((event: never) => void)[] = [];
  const host = {
    mode: 'native' as const,
    show: vi.fn(async () => {}),
    setBounds: vi.fn(),
    hide: vi.fn(),
    close: vi.fn(async () => {}),
    capture: vi.fn(async () => 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='),
    // The returned function removes nothing, so a listener stays on even after its view has
    // closed.
    onEvent(listener: (event: never) => void) {
      listeners.push(listener);
      return () => {};
    },
  };
  const emit = (event: object) =>
    act(async () => listeners.forEach((listen) => listen(event as never)));
  return { host, emit };
}

it('takes the address and title of a native view, but no title of a failed load', async () => {
  const { host, emit } = fakeHost();
  await show('http://0.0.0.0:3000/a', { host, direct: true });
  expect(host.show.mock.calls).toEqual([
    ['s1:1', 'http://127.0.0.1:3000/a', expect.objectContaining({ x: expect.any(Number) })],
  ]);
  const tab = () => previewStore.get('s1').pv.tabs[0]!;
  await emit({ tabId: 's1:1', type: 'title', title: 'Shop' });
  await emit({ tabId: 's1:2', type: 'title', title: 'Another tab' });
  await emit({ tabId: 's1:1', type: 'loadFailed', url: 'http://127.0.0.1:3000/a' });
  // Comes after the failed load, when the view is 'down', so the tab keeps 'Shop'. The event for
  // 's1:2' is dropped earlier, by its id.
  await emit({ tabId: 's1:1', type: 'title', title: '127.0.0.1' });
  expect([tab().title, isDown()]).toEqual(['Shop', true]);

  // A reload mounts a new native view under the same id: one close, a second show, and the failure
  // of the old opening no longer counts.
  act(() => previewStore.reload('s1'));
  await act(async () => {});
  expect([host.close.mock.calls, host.show.mock.calls.length, isDown()]).toEqual([
    [['s1:1']],
    2,
    false,
  ]);
});

it('puts a picture in place of a native view that would cover a menu', async () => {
  // Hiding waits for the capture, the decoding of the picture and an animation frame, so this test
  // runs in real time and polls.
  vi.useRealTimers();
  const { host } = fakeHost();
  await show('http://localhost:3000/', { host, direct: true });
  const menu = document.createElement('div');
  menu.setAttribute('role', 'menu');
  document.body.append(menu);
  await vi.waitFor(() => expect(host.hide).toHaveBeenCalledWith('s1:1'));
  expect(document.querySelector('.pv-native img')).not.toBeNull();
  // With the menu gone the view is shown a second time, and the picture goes once that has
  // succeeded.
  menu.remove();
  await vi.waitFor(() => expect(document.querySelector('.pv-native img')).toBeNull());
  expect(host.show).toHaveBeenCalledTimes(2);
});

it('says that the app doesn’t show a site, not that its server is down', async () => {
  const { host } = fakeHost();
  // Set before the tab is drawn, since mounting already calls `show`.
  host.show.mockRejectedValue(new Error('refused'));
  await show('http://localhost:3000/', { host, direct: true });
  screen.getByText('This site can’t be shown in the panel');
});
