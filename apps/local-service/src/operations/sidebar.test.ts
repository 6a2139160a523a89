import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { Session } from '@qd/contracts/session.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
let workspace_id = '';
beforeAll(async () => {
  service = await startLocalService({ withSamples: true });
  client = await createTestClient(service);
  workspace_id = (await client.call('workspace.Get')).workspace_id;
});
afterAll(() => service.close());

async function createSession(fields: Partial<Session> = {}): Promise<string> {
  const { session_id } = await client.call('session.CreateSession');
  service.switches.updateSession({ session_id, fields });
  return session_id;
}

const conflict = { body: { code: 'CONFLICT' } };

describe('the arrangement of the lists', () => {
  const update = (changes: object) =>
    client.call('workspace.UpdateSidebarPrefs', { workspace_id, ...changes });

  it('reaches every client, and refuses who knew an older one', async () => {
    const socket = await client.connect();
    await socket.frame(({ type }) => type === 'connected');
    const first = await update({ session_groups: { s1: 'p1' } });
    const second = await update({ org: 'flat', updated_at: first.updated_at });
    expect(second).toMatchObject({ org: 'flat', session_groups: { s1: 'p1' } });
    await expect(update({ org: 'project', updated_at: first.updated_at })).rejects.toMatchObject(
      conflict,
    );
    expect(await client.call('workspace.GetSidebarPrefs', { workspace_id })).toEqual(second);
    const { data } = await socket.frame(({ data }) => data?.payload?.org === 'flat');
    expect(data).toMatchObject({ type: 'workspace.sidebar_prefs_changed', payload: second });
    socket.close();
  });

  it.each([{ session_groups: { s1: '' } }, { session_groups: { s1: 1 } }, { org: 'none' }])(
    'takes no %o',
    async (changes) => {
      await expect(update(changes)).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
    },
  );
});

describe('a chat outside any project', () => {
  it('moves into one with the chats that its agent started, without rising in the lists', async () => {
    const session_id = await createSession();
    const child = await createSession({ spawned: true, parent_session_id: session_id });
    const before = await client.call('session.GetSession', { session_id });
    const move = { session_id, project_id: 'p_tea_shop' };

    service.switches.updateSession({ session_id: child, fields: { state: 'running' } });
    await expect(client.call('session.MoveToProject', move)).rejects.toMatchObject(conflict);
    service.switches.updateSession({ session_id: child, fields: { state: 'idle' } });
    expect(await client.call('session.MoveToProject', move)).toMatchObject({
      ...{ project_id: 'p_tea_shop', standalone: false, last_seq: 1 },
      last_activity_at: before.last_activity_at,
    });

    const moved = await client.call('session.GetSession', { session_id: child });
    expect(moved).toMatchObject({ project_id: 'p_tea_shop', standalone: false });
    await expect(client.call('session.MoveToProject', move)).rejects.toMatchObject({ status: 400 });
  });
});

it('notes in the chat where the user filed it, and what that took back', async () => {
  const session_id = await createSession({ project_id: 'p_tea_shop', standalone: false });
  const note = (from_group: string, to_group: string, undo_of_seq?: number) =>
    client.call('session.NoteRegroup', { session_id, from_group, to_group, undo_of_seq });
  const { seq } = await note('p_tea_shop', 'none');
  await note('none', 'p_status_page');
  await note('p_status_page', 'p_tea_shop', seq);

  const { events } = service.state.sessions.get(session_id)!;
  expect(events.map(({ payload }) => payload)).toMatchObject([
    { status: 'session_regrouped', regroup: { kind: 'to_recent', run_project_id: 'p_tea_shop' } },
    { regroup: { kind: 'filed', to_group: 'p_status_page' } },
    { regroup: { kind: 'returned', undo_of_seq: seq } },
  ]);
});

it('keeps a pinned project pinned', async () => {
  const project_id = 'p_tea_shop';
  expect(await client.call('project.Pin', { project_id })).toMatchObject({ pinned: true });
  expect(await client.call('project.GetProject', { project_id })).toMatchObject({ pinned: true });
  expect(await client.call('project.Unpin', { project_id })).toMatchObject({ pinned: false });
});
