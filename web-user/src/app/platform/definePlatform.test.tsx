/*
 * Builds platforms with different host options and checks which parts the host takes over and
 * which stay with the browser. Most tests only look at the finished object; those on capabilities
 * and on the session client also follow a call from one side to the other. The auth store is
 * shared by the whole module and is cleared before each test.
 */
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { clearWebAuth, setCookieSession } from './auth/webAuthStore.ts';
import { bindWebSessionClient, definePlatform } from './definePlatform.ts';
import { webCapsDefaults } from './webPlatform.ts';

/**
 * `as const` keeps `kind` the literal 'host', by which `definePlatform` tells a host's token
 * source from the page's own sign-in.
 */
const hostToken = { kind: 'host', getToken: async () => null } as const;

beforeEach(clearWebAuth);

it('is an ordinary browser without a host', async () => {
  const platform = definePlatform();

  expect(platform).toMatchObject({ canSignOut: true, slots: {}, previewHost: { mode: 'iframe' } });
  expect(platform.caps).toMatchObject({ isClient: false, canSystemNotify: true });
  expect(platform.appInfo()).toMatchObject({ platform: 'web', languages: navigator.languages });
  expect(platform.auth.mode).toBe('cookie');
  expect(platform.checkout).toBeDefined();
  expect(platform.localRun).toBeUndefined();
});

it('offers no notifications where the browser takes none from a page', () => {
  // The class is passed in, so it is the browser's name alone that must turn the capability off.
  const android =
    'Mozilla/5.0 (Linux; Android 15) AppleWebKit/537.36 Chrome/140.0.0.0 Mobile Safari/537.36';
  expect(webCapsDefaults({ Notification }, android).canSystemNotify).toBe(false);
});

it('signs in through a host that has tokens, and out only if the host can', () => {
  const platform = definePlatform({ token: hostToken });
  expect([platform.auth.mode, platform.canSignOut]).toEqual(['token', false]);
  // Signing in through a host also takes the checkout away, whether or not the host can sign out.
  expect(platform.checkout).toBeUndefined();
  expect(definePlatform({ token: hostToken, signOut: async () => {} }).canSignOut).toBe(true);
});

it('hands out the whole capabilities when the host reports some', () => {
  // Stays undefined until somebody subscribes to the platform, since only then does it subscribe
  // to the host.
  let report: ((caps: Partial<PlatformCaps>) => void) | undefined;
  const stop = vi.fn();
  const platform = definePlatform({
    caps: { isClient: true },
    onCapabilitiesChanged: (listener) => {
      report = listener;
      return stop;
    },
  });
  // Holds the old object. A report replaces `platform.caps` instead of changing it, so this still
  // has the values from before.
  const before = platform.caps;
  const listener = vi.fn();
  const unsubscribe = platform.onCapabilitiesChanged(listener);

  report?.({ canRunLocal: true });

  expect(platform.caps).toEqual({ ...before, isClient: true, canRunLocal: true });
  // The host reported one member, but the listener gets the merged whole, the same as
  // `platform.caps`.
  expect(listener.mock.calls).toEqual([[platform.caps]]);
  unsubscribe();
  // The host's own unsubscribe function is what the platform hands back.
  expect(stop).toHaveBeenCalledOnce();
});

it('filters what it opens, also for a host', () => {
  const openExternal = vi.fn();
  const platform = definePlatform({ openExternal });
  // Neither a script nor an address without a scheme may reach the host; only the third call does.
  platform.openExternal('javascript:alert(1)');
  platform.openExternal('//evil.example');
  platform.openExternal('https://example.com');
  expect(openExternal.mock.calls).toEqual([['https://example.com']]);
});

it('runs on this computer only what the host starts', async () => {
  const onSessionCreated = vi.fn();
  const { localRun } = definePlatform({ onSessionCreated });
  const start = { run_location: 'local' };
  await localRun?.onSessionCreated(fakeSession(), start);

  // The host gave no `runLocationChoice`. Its `onSessionCreated` alone brings `localRun` into
  // being, and the choice then falls back to 'cloud'.
  expect(localRun?.runLocationChoice()).toBe('cloud');
  expect(onSessionCreated.mock.calls).toEqual([[fakeSession(), start]]);
});

describe('bindWebSessionClient', () => {
  const fakeClient = () => ({
    check: vi.fn(async () => false),
    refresh: vi.fn(async () => true),
    expire: vi.fn(),
    logout: vi.fn(async () => {}),
  });

  it('has platform and services share one sign-in', async () => {
    const client = fakeClient();
    const platform = definePlatform();
    // Bound before anything has used the sign-in, so the platform never makes a client of its own.
    bindWebSessionClient(platform, client);
    setCookieSession({ user_id: 'u1', display_name: 'Ann' });

    expect(await platform.auth.refresh()).toBe(true);
    expect(client.refresh).toHaveBeenCalledOnce();
  });

  it('leaves a platform alone that a host signs in', async () => {
    const client = fakeClient();
    const platform = definePlatform({ token: hostToken });
    // A platform with a host's tokens has no binder on record, so this call changes nothing and
    // signing out doesn't reach the client.
    bindWebSessionClient(platform, client);
    await platform.auth.signOut();
    expect(client.logout).not.toHaveBeenCalled();
  });
});
