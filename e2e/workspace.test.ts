import type { CreateSessionRequest } from '@qd/contracts/session.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import { callOperation } from '@qd/local-service/testing/client.ts';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import { createHostAuth } from '@qd/web-user/app/platform/auth/hostAuth.ts';
import { readSetting, writeSettings } from '@qd/web-user/app/preferences/userConfig.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import { createSidebarSync } from '@qd/web-user/app/session-lists/sync/sidebarSync.ts';
import { loadAccount } from '@qd/web-user/app/workspace/account.ts';
import { sharedScheduler } from '@qd/web-user/kit/page/sharedScheduler.ts';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

let service: LocalService;
beforeAll(async () => {
  service = await startLocalService({ pace: 0.02, log: () => {}, withSamples: true });
});
afterAll(() => service.close());
beforeEach(() => {
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});

function signIn(params: { email?: string } = {}) {
  const getToken = (): Promise<KelvaneToken> =>
    callOperation(service.url, 'stubs.IssueDevToken', params);
  const auth = createHostAuth({ getToken });
  return createServices({ apiBase: service.url, auth, deviceId: () => 'd1' });
}

/** The lists of a page that is open, or of one that has just been opened. */
async function openLists(services: ReturnType<typeof signIn>) {
  const { workspace } = await loadAccount(services.call);
  const { workspace_id: workspaceId } = workspace;
  const { api, stores, platform, realtime, sessionCache } = createAppServices(
    services,
    fakePlatform(),
  );
  const sync = createSidebarSync({
    ...{ api, stores, platform, realtime, sessionCache, workspaceId },
    scheduler: sharedScheduler(),
    page: { isVisible: () => true, onVisibilityChange: () => () => {}, onFocus: () => () => {} },
  });
  const stop = sync.start();
  await vi.waitUntil(() => sync.data.getState().loaded && realtime.connectionStatus === 'open');
  return { ...sync, stop, ids: sync.data.getState().projects.map(({ project_id }) => project_id) };
}

it('keeps the session lists as a fresh page has them, whatever fails meanwhile', async () => {
  const { call, socket, ...services } = signIn();
  const open = await openLists({ call, socket, ...services });
  const create = async (params: CreateSessionRequest) =>
    (await call('session.CreateSession', params)).session_id;

  for (let round = 0; round < 10; round += 1) {
    const project_id = open.ids[round % open.ids.length];
    const fault = round % 2 ? { status: 503 } : { delay_ms: 20 };
    service.switches.fail({ target: 'session.ListRecentSessions', ...fault });
    const loading = open.reload();
    const session_id = await create(round % 3 ? { project_id } : {});
    await call('session.Rename', { session_id, title: `Round ${round}` });
    if (round % 4 === 0) await call('session.Archive', { session_id });
    await loading;
  }

  const fresh = await openLists(signIn());
  const { lists } = fresh.chats.getState();
  await open.delta();
  await vi.waitFor(() => expect(open.chats.getState().lists).toEqual(lists));
  const kept = open.chats.getState();
  await open.reload();
  expect(open.chats.getState(), 'nothing to draw').toBe(kept);
  for (const { stop } of [open, fresh]) stop();
  socket().close();
});

it('gives a new user a workspace, and a permission that two devices may change at once', async () => {
  const { call } = signIn({ email: 'new@example.com' });
  const { user, workspace } = await loadAccount(call);
  expect(workspace.workspace_id).toBeTruthy();
  const auto = { default_permission_mode: 'auto' } as const;
  await Promise.all([
    writeSettings(call, user.user_id, auto),
    writeSettings(signIn({ email: 'new@example.com' }).call, user.user_id, auto),
  ]);
  await expect(readSetting(call, user.user_id, 'default_permission_mode')).resolves.toBe('auto');
});
