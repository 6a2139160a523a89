import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from './index.ts';
import { ensureWorkspace, userOf } from './people.ts';
import { createTestClient } from './testing/client.ts';

let service: LocalService;
beforeAll(async () => {
  service = await startLocalService();
});
afterAll(() => service.close());

it('signs in with a development token, calls an operation and hears a session', async () => {
  const client = await createTestClient(service);
  const me = await client.call('account.GetMe');
  const { workspace_id } = ensureWorkspace(service.state, userOf(service.state));
  const log = service.state.addSession({ session_id: 's1', state: 'idle', workspace_id });
  log.append('message', { role: 'user', text: 'stored before' });

  const socket = await client.connect();
  socket.subscribe('s1');
  await socket.frame(({ data }) => data?.seq === 1);
  log.append('message', { role: 'user', text: 'live' });
  await socket.frame(({ data }) => data?.seq === 2);

  expect(me.user_id).toBe(client.userId);
  expect(socket.events('s1')).toEqual(log.events);
});
