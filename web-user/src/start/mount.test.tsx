import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import type { SessionLink } from '@qd/core/platform/ports.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { act, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { clearWebAuth } from '#app/platform/auth/webAuthStore.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { setLanguage, translate } from '#kit/text/language.ts';
import { createHostAuth } from '#app/platform/auth/hostAuth.ts';
import { mount, type MountHandle } from './mount.tsx';

const token: KelvaneToken = { access_token: 'a', expires_at: Infinity, user_id: 'u1' };
const language = () => translate({ zh: 'zh', en: 'en' });

let element: HTMLElement;
let handle: MountHandle;
const open = (platform = fakePlatform()) => {
  act(() => {
    handle = mount(element, { platform, wsUrl: 'ws://127.0.0.1:9' });
  });
};

beforeEach(() => {
  element = document.body.appendChild(document.createElement('div'));
  window.location.hash = '';
});
afterEach(() => {
  act(() => handle.unmount());
  element.remove();
  clearWebAuth();
});

it('waits for the host’s sign-in, and says when it can’t connect or there is none', async () => {
  const answer = Promise.withResolvers<KelvaneToken | null>();
  const retries = createListeners<void>();
  const source = { getToken: () => answer.promise, onRetry: retries.add };
  open(fakePlatform({ auth: createHostAuth(source) }));
  screen.getByRole('status', { name: 'Signing in…' });
  act(() => retries.emit());
  screen.getByText(/^Couldn’t connect/);
  await act(async () => answer.resolve(null));
  screen.getByText('Couldn’t get your sign-in from the app. Sign in again in the app');

  act(() => handle.setToken(token));
  screen.getByRole('status', { name: 'Loading…' });
});

it('opens what the host asks for, as steps of the page’s own history', () => {
  const links = createListeners<SessionLink>();
  const routes = createListeners<string>();
  const platform = fakePlatform({ onOpenSession: links.add, onOpenRoute: routes.add });
  open(platform);
  act(() => handle.unmount());
  open(platform);

  const seen: string[] = [];
  const follow = (step: () => void) => {
    act(step);
    seen.push(window.location.hash);
  };
  follow(() => links.emit({ sessionId: 'a/b' }));
  const { length } = window.history;
  follow(() => links.emit({ sessionId: 'a/b' }));
  expect(window.history.length).toBe(length);
  expect(window.history.state).toMatchObject({ key: expect.any(String) });
  follow(() => links.emit({ sessionId: 'a/b', seq: 12 }));
  const { key } = window.history.state;
  act(() => links.emit({ sessionId: 'a/b', seq: 12 }));
  expect(window.history.state.key).not.toBe(key);
  follow(() => routes.emit('/account/billing'));
  follow(() => routes.emit('//evil.example'));
  follow(() => routes.emit('/settings/usage?x=1'));
  follow(() => handle.openSettings('a/b'));
  follow(() => handle.openSettings());

  expect(seen).toEqual([
    '#/sessions/a%2Fb',
    '#/sessions/a%2Fb',
    '#/sessions/a%2Fb?seq=12',
    '#/sessions/a%2Fb?seq=12',
    '#/sessions/a%2Fb?seq=12',
    '#/settings/usage?x=1',
    '#/settings/a%2Fb',
    '#/settings/general',
  ]);
});

it('takes the stored language, unless the user has chosen one meanwhile', async () => {
  const platform = fakePlatform();
  await platform.storage.set('prefs', 'qd.lang', 'zh');
  open(platform);
  expect(language()).toBe('en');
  await waitFor(() => expect(language()).toBe('zh'));
  act(() => handle.unmount());

  const stored = Promise.withResolvers<unknown>();
  vi.spyOn(platform.storage, 'get').mockReturnValue(stored.promise);
  open(platform);
  act(() => setLanguage('zh'));
  await act(async () => stored.resolve('en'));
  expect(language()).toBe('zh');
});
