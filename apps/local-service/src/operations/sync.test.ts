/*
 * Walks one chat, its project and its user through the inheritance of sync settings. The steps
 * build on each other: each read depends on the choices made before it, so their order can't
 * change. It ends with the refused modes and with a stranger who asks about the project.
 */
import { expect, it, onTestFinished } from 'vitest';
import { startLocalService } from '../index.ts';
import { createTestClient } from '../testing/client.ts';

it('lets a chat follow its project, and a project its user, until told otherwise', async () => {
  const service = await startLocalService();
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { project_id } = await client.call('project.CreateProject', { name: 'Shop' });
  const { session_id } = await client.call('session.CreateSession', { project_id });
  const chat = { session_id };
  const project = { project_id };
  const read = (target: object) => client.call('sync.GetSyncSettings', { ...target });
  const put = (target: object, mode: string, more: object = {}) =>
    client.call('sync.PutSyncSettings', { ...target, mode, ...more });

  // The answer for a chat or project without a choice of its own while the user has made none
  // either. Later expectations override only what differs.
  const follows = { mode: 'inherit', effective_mode: 'auto', effective_source: 'user' };
  expect(await read({})).toEqual({ ...follows, mode: 'auto' });
  expect(await read(chat)).toEqual(follows);

  // The socket must be open before the change, or the announcement could be missed.
  const socket = await client.connect();
  await put({}, 'custom', { custom_default: 'manual' });
  await socket.frame(({ data }) => data?.type === 'sync.settings_changed');
  socket.close();
  expect(await read(project)).toEqual({ ...follows, effective_mode: 'manual' });
  await put(project, 'auto');
  // The user's default is `manual` by now, so an effective `auto` from `project` shows that the
  // nearer choice wins.
  expect(await read(chat)).toEqual({ ...follows, effective_source: 'project' });
  expect(await put(chat, 'manual')).toEqual({
    ...{ mode: 'manual', effective_mode: 'manual', effective_source: 'session' },
  });
  // The user's own choice is no override and stays out of the list.
  expect(await client.call('sync.ListSyncOverrides')).toEqual({
    overrides: [
      { scope: 'project', scope_id: project_id, mode: 'auto', effective_mode: 'auto' },
      { scope: 'session', scope_id: session_id, mode: 'manual', effective_mode: 'manual' },
    ],
  });

  // Setting `inherit` takes both choices back, so the chat follows the user again, now through a
  // project that has no say.
  await put(chat, 'inherit');
  await put(project, 'inherit');
  await put({}, 'manual');
  expect(await read(chat)).toEqual({ ...follows, effective_mode: 'manual' });
  // Only the user has a choice for all, and nobody above whom to follow.
  for (const refused of [put(chat, 'custom'), put({}, 'inherit')]) {
    // `custom` is refused for a chat and `inherit` for the user, though each is accepted at the
    // other's level.
    await expect(refused).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
  }
  const stranger = await createTestClient(service, { email: 'stranger@example.com' });
  await expect(stranger.call('sync.GetSyncSettings', project)).rejects.toMatchObject({
    status: 404,
  });
});
