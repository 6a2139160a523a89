import type { Project } from '@qd/contracts/project.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import { callOperation } from '@qd/local-service/testing/client.ts';
import { createHostAuth } from '@qd/web-user/app/platform/auth/hostAuth.ts';
import {
  readDefaultPermission,
  writeDefaultPermission,
} from '@qd/web-user/app/preferences/userConfig.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import {
  PROJECT_STATE_EVENT,
  STANDALONE_STATE_EVENT,
} from '@qd/web-user/app/services/userEvents.ts';
import { createShellSessions } from '@qd/web-user/app/shell/createShellSessions.ts';
import { loadAccount } from '@qd/web-user/app/workspace/account.ts';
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

/** The session lists of a page that is open, or of one that has just been opened. */
async function openLists(services: ReturnType<typeof signIn>) {
  const { workspace } = await loadAccount(services.call);
  const lists = createShellSessions(services.call, workspace.workspace_id);
  const { projects } = await services.call<{ projects: Project[] }>('project.ListProjects', {});
  const ids = projects.map(({ project_id }) => project_id);
  lists.setProjects(ids);
  await lists.reload();

  services.userEvents.on(STANDALONE_STATE_EVENT, lists.receive);
  services.userEvents.on(PROJECT_STATE_EVENT, lists.receive);
  services.socket().subscribeProjects(ids);
  await vi.waitUntil(() => services.socket().connectionStatus === 'open');
  return { ...lists, ids };
}

it('keeps the session lists as a fresh page has them, whatever fails meanwhile', async () => {
  const { call, socket, ...services } = signIn();
  const open = await openLists({ call, socket, ...services });
  const create = async (params: object) =>
    (await call<{ session_id: string }>('session.CreateSession', params)).session_id;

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
  const { lists } = fresh.getState();
  await vi.waitFor(() => expect(open.getState().lists).toEqual(lists));
  const kept = open.getState();
  await open.reload();
  expect(open.getState(), 'nothing to draw').toBe(kept);
  socket().close();
});

it('gives a new user a workspace, and a permission that two devices may change at once', async () => {
  const { call } = signIn({ email: 'new@example.com' });
  const { user, workspace } = await loadAccount(call);
  expect(workspace.workspace_id).toBeTruthy();
  await Promise.all([
    writeDefaultPermission(call, user.user_id, 'auto'),
    writeDefaultPermission(signIn({ email: 'new@example.com' }).call, user.user_id, 'auto'),
  ]);
  await expect(readDefaultPermission(call, user.user_id)).resolves.toBe('auto');
});
