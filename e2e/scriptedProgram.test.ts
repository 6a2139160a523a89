import { startLocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  makeHome,
  SCRIPTED_PROGRAM,
  startProgram,
} from '../apps/cloud-helper/src/testing/startProgram.ts';

/** The program behind what releases hide, with the sample account. */
async function start() {
  const service = await startLocalService({ log: () => {}, pace: 0, withSamples: true });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { home } = await makeHome();
  const program = await startProgram({ home, url: service.url, program: SCRIPTED_PROGRAM });
  await program.signIn(client.userId, client.token);
  await program.request('devices.register', {});
  let count = 0;
  const message = (text: string) => ({ clientMsgId: `m${(count += 1)}`, text });
  const createChat = async (title?: string) => {
    const { session_id } = await client.call('session.CreateSession');
    if (title) await client.call('session.Rename', { session_id, title });
    return session_id as string;
  };
  const read = (session_id: string) => client.call('session.GetSession', { session_id });
  return { service, client, program, message, createChat, read };
}

it('runs a chat here, loses its message on request, and says when it goes on', async () => {
  const { client, program, message, createChat, read } = await start();
  const session_id = await createChat();
  const refused = { session_id, initial_message: message('#start-harness_old') };
  await expect(program.request('local_run.start', refused)).rejects.toMatchObject({
    code: 'HARNESS_OLD',
  });

  const initial_message = message('#deliver-another_local_run');
  await program.request('local_run.start', { session_id, initial_message });
  const { deviceId } = await program.request<{ deviceId: string }>('devices.local');
  expect(await read(session_id)).toMatchObject({
    ...{ control_side: 'local', control_device_id: deviceId, last_seq: 0 },
  });
  await program.event('local_run.event', {
    ...{ kind: 'delivery_failed', sessionId: session_id, reason: 'another_local_run' },
  });
  expect(await program.request('harness.running')).toEqual({
    sessions: [{ sessionId: session_id, busy: false }],
  });
  // The agent asks for something, so that it stays busy.
  await client.call('session.SendMessage', { session_id, ...message('#question') });
  await program.event('local_run.event', { kind: 'resumed', sessionId: session_id });
  expect(await program.request('harness.running')).toEqual({
    sessions: [{ sessionId: session_id, busy: true }],
  });
});

it('moves chats between here and the cloud, or fails as their titles say', async () => {
  const { program, createChat, read } = await start();
  const move = (session_id: string, to_side: string) =>
    program.request('handoff.start', { session_id, to_side, local_permission_mode: 'auto' });
  const outcomes = async () => {
    const { handoffs } = await program.request<{ handoffs: any[] }>('handoff.status');
    return handoffs.map(({ status, error }) => [status, error].filter(Boolean).join(' '));
  };
  const titles = ['#move-never', '#move-early', '#move-sync_failed', 'A calm chat'];
  const chats = await Promise.all(titles.map(createChat));
  await expect(move(await createChat('#move-open_conflicts'), 'cloud')).rejects.toMatchObject({
    code: 'OPEN_CONFLICTS',
  });
  // Those that end by themselves come last: a busy machine may be slow to ask how they are.
  const moving = chats.pop()!;
  for (const chat of chats) await move(chat, 'cloud');
  await move(moving, 'local');
  expect(await outcomes()).toEqual(['syncing', 'failed SYNC_FAILED', 'syncing', 'syncing']);
  await vi.waitFor(async () =>
    expect(await outcomes()).toEqual([
      ...['syncing', 'failed SYNC_FAILED', 'failed SYNC_FAILED', 'resumed'],
    ]),
  );
  expect(await read(moving)).toMatchObject({
    ...{ control_side: 'local', local_permission_mode: 'auto' },
  });
});

it('keeps folders in step, with conflicts that the user settles one by one', async () => {
  const { program } = await start();
  const shop = async () => {
    const { folders } = await program.request<{ folders: any[] }>('sync.status');
    return folders.find(({ projectId }) => projectId === 'p_tea_shop');
  };
  expect(await shop()).toMatchObject({
    ...{ status: 'paused', pauseReason: 'conflict', openConflicts: 5 },
  });
  const { conflicts } = await program.request<{ conflicts: any[] }>('sync.list_conflicts', {
    sync_folder_id: 'sync_shop',
  });
  const settle = (conflict_id: string, choice: string) =>
    program.request('sync.resolve_conflict', { conflict_id, choice });
  const { conflict_id: elsewhere } = conflicts.at(-1);
  await expect(settle(elsewhere, 'keep_local')).rejects.toMatchObject({
    code: 'CONFLICT_ON_OTHER_DEVICE',
  });
  for (const { conflict_id } of conflicts) await settle(conflict_id, 'keep_both');
  await expect(settle(elsewhere, 'keep_both')).rejects.toMatchObject({
    code: 'CONFLICT_NOT_FOUND',
  });
  expect(await shop()).toMatchObject({ status: 'active', openConflicts: 0 });
  await program.event('sync.event', { kind: 'activity', direction: 'push' });
});
