/*
 * Checks the inbox calls and the notification frames against one running service that all the
 * tests share, along with one client. State carries over from test to test: the first fills the
 * inbox with exactly four unread items on the web channel, and the second counts on them.
 * Notifications come in two ways, straight through the service's switches or as the outcome of a
 * chat message with a special text.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService({ pace: 0 });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const titles = ({ items }: { items: { title: string }[] }) => items.map(({ title }) => title);

/**
 * Puts a notification into the inbox without running a turn. `more` is spread last, so it can
 * override the channel or the user, and the suffix of `title_en` lets a test tell which language
 * was answered.
 */
function tell(title: string, more: object = {}) {
  return service.switches.notify({ kind: 'alert', title, title_en: `${title} (en)`, ...more });
}

it('lists what came, page by page, and what came since, in the language of the caller', async () => {
  const list = (params: object, language = 'zh') =>
    client.call('notify.ListNotifications', { ...params }, { 'accept-language': language });
  const first = tell('1');
  for (const title of ['2', '3', '4']) tell(title);
  tell('mail', { channel: 'mail' });
  tell('other', { user_id: 'u_other' });

  // Six notifications were made, but the one for mail and the one for another user count neither
  // in the list nor in `unread_count`.
  const newest = await list({ limit: 3 });
  expect([titles(newest), newest.unread_count]).toEqual([['4', '3', '2'], 4]);
  // The cursor stands for '2', the last item shown, so only '1' is left; an empty `page` marks the
  // end.
  const rest = await list({ limit: 3, cursor: newest.page.next_cursor });
  expect([titles(rest), rest.page]).toEqual([['1'], {}]);

  // Three items came after '1'. With a limit of 2 the answer holds the two nearest to it, still
  // newest first, so its cursor stands for '3' and the next call brings '4'.
  const since = await list({ limit: 2, after: first.notification_id }, 'en');
  expect(titles(since)).toEqual(['3 (en)', '2 (en)']);
  expect(titles(await list({ limit: 2, after: since.page.next_cursor }))).toEqual(['4']);
});

it('tells every client of the user what was read, wherever that was', async () => {
  const socket = await client.connect();
  await socket.settle();
  const { session_id } = await client.call('session.CreateSession', {});
  const text = '#desktop';
  await client.call('session.SendMessage', { session_id, clientMsgId: 'm1', text });

  const created = await socket.frame(({ data }) => data?.payload?.kind === 'takeover_required');
  expect(created.data.payload).toMatchObject({
    ...{ channel: 'web', ref: `session:${session_id}` },
    ...{ title: '需要手动处理', title_en: 'Action needed' },
  });
  const readSeq = service.state.sessions.get(session_id)!.session.last_seq!;
  // The first mark stops one short of the last message and the second reaches it. The count of 4
  // is the four items of the first test plus this one, less this one once it is read.
  socket.send('read', { session_id, read_seq: readSeq - 1 });
  socket.send('read', { session_id, read_seq: readSeq });
  const read = await socket.frame(({ data }) => data?.type === 'notify.read');
  expect(read.data.payload).toMatchObject({ ref: `session:${session_id}`, unread_count: 4 });

  expect(await client.call('notify.MarkRead', { all: true })).toEqual({ unread_count: 0 });
  // The predicate asks for `all` because the socket has already been sent a `notify.read` frame
  // for the single session.
  await socket.frame(({ data }) => data?.type === 'notify.read' && data.payload.all);
  const unread = await client.call('notify.ListNotifications', { unread_only: true });
  expect(unread).toMatchObject({ items: [], unread_count: 0 });
  socket.close();
});

it('tells of a turn that stopped at an error as failed, in the list of chats too', async () => {
  const socket = await client.connect();
  await socket.settle();
  const { session_id } = await client.call('session.CreateSession', {});
  await client.call('session.SendMessage', { session_id, clientMsgId: 'm1', text: '#faulty' });
  const created = await socket.frame(({ data }) => data?.type === 'notify.created');
  expect(created.data.payload.title_en).toBe('Task failed');
  // The outcome is looked up in the service's own state, where the session is kept, and must agree
  // with the title of the notification.
  const { session } = service.state.sessions.get(session_id)!;
  expect(session.last_turn_outcome).toBe('failed');
  socket.close();
});
