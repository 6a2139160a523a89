/*
 * Makes a platform from memory and functions that do next to nothing. Storage and auth are new
 * with each call, so two platforms share neither unless `fields` passes the same one to both.
 */
import type { Platform } from '@qd/core/platform/platform.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { createHostAuth } from '#app/platform/auth/hostAuth.ts';
import { webCapsDefaults } from '#app/platform/webPlatform.ts';

/** A platform that needs no page: nobody is signed in, and nothing happens by itself. */
export function fakePlatform(fields: Partial<Platform> = {}): Platform {
  // `fields` replaces whole entries: whoever gives `notify` must give all its functions that are
  // needed.
  return {
    caps: webCapsDefaults({}),
    // Never calls back, but returns a function, so that callers can unsubscribe as usual.
    onCapabilitiesChanged: () => () => {},
    appInfo: () => ({ version: '1', platform: 'web', languages: ['en'] }),
    deviceId: () => 'd1',
    openExternal: () => {},
    confirm: async () => true,
    onOpenSession: () => () => {},
    auth: createHostAuth({ getToken: async () => null }),
    canSignOut: true,
    storage: createFakeStorage(),
    notify: {
      permission: async () => 'denied',
      requestPermission: async () => 'denied',
      show: async () => {},
      setBadge: () => {},
    },
    previewHost: { mode: 'iframe' },
    files: {},
    clipboard: { writeText: async () => {}, readText: async () => '' },
    slots: {},
    ...fields,
  };
}
