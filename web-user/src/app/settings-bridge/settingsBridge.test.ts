import type { Platform } from '@qd/core/platform/platform.ts';
import type { SyncFolder } from '@qd/core/platform/sync.ts';
import { expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { loginMethodsLabel } from './loginMethods.ts';
import { createSettingsEnv } from './SettingsBridge.tsx';

const SITE = { apiBase: 'https://site.example/api', legal: { terms: '', privacy: '' } };

function createEnv(fields: Partial<Platform> = {}, canRunLocal = false) {
  const openExternal = vi.fn();
  const appInfo = () => ({ version: '1', platform: 'linux', languages: [], site: SITE });
  const platform = fakePlatform({ openExternal, appInfo, ...fields });
  const app = { ...startFakeSessionApp().app, platform };
  const go = vi.fn();
  const open = vi.fn();
  app.bus.handle('settings.open', open);
  const me = { user: { user_id: 'u1' }, workspace: { workspace_id: 'w1' } };
  const host = { me, loginMethod: () => '', go, accountUrl: '/account/' };
  return { env: createSettingsEnv(app, host, canRunLocal), app, go, open, openExternal };
}

it('leads to panes, to the cloud server, and to the site’s account page in full', () => {
  const { env, app, go, open, openExternal } = createEnv();
  app.registries.settingsPanes.register({
    ...{ id: 'sync', group: 'integrations', label: 'Sync' },
    when: () => false,
    view: () => null,
  });
  for (const pane of ['sync', 'github', 'vm', 'balance']) env.navigate({ pane, anchor: 'a b' });

  expect(open.mock.calls.map(([target]) => target)).toEqual([
    { paneId: 'sync', anchor: 'a b' },
    { paneId: 'github', anchor: 'a b' },
  ]);
  expect(go.mock.calls).toEqual([['/computer']]);
  expect(openExternal.mock.calls).toEqual([
    ['https://site.example/account/#/balance?anchor=a%20b'],
  ]);
});

it('has what the platform can do, and nothing else', async () => {
  const optional = ['plus', 'connectorOAuth', 'localFolderLabels', 'deviceInventory'] as const;
  const inEnv = (env: object) => optional.filter((name) => env[name as never] !== undefined);
  const web = { checkout: { open: vi.fn(), returnUrl: () => undefined } };
  expect(inEnv(createEnv(web).env)).toEqual(['plus']);

  const folder = (projectId: string, localLabel?: string) =>
    ({ projectId, localLabel }) as SyncFolder;
  const desktop = {
    connectorOAuth: { client: 'desktop', onCallback: () => () => {} },
    sync: { folders: async () => [folder('p1'), folder('p1', 'tea'), folder('p1', 'later')] },
    helper: { request: async () => ({}) },
    localRun: { thisDeviceId: async () => 'd1' },
    probeLatency: () => Promise.reject(new Error('offline')),
  } as unknown as Partial<Platform>;
  expect(inEnv(createEnv(desktop).env)).toEqual(['connectorOAuth', 'localFolderLabels']);
  const { env } = createEnv(desktop, true);
  expect(inEnv(env)).toEqual(['connectorOAuth', 'localFolderLabels', 'deviceInventory']);
  expect(await env.localFolderLabels?.()).toEqual({ p1: 'tea' });
  expect(await env.probeLatency?.('https://probe.example')).toBeNull();
});

it.each([
  [{ login_methods: ['google', 'passkey'], email: 'a@b.c' }, 'Google, passkey · a@b.c'],
  [{ login_methods: ['email'], email: 'a@b.c' }, 'Email and password'],
  [{ email: 'a@b.c' }, 'Signed in from the app'],
])('says how %o signs in: %s', (user, label) => {
  initI18n({ initial: 'en' });
  expect(loginMethodsLabel(user, 'token')).toBe(label);
});
