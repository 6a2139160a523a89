import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { dropSession } from './taskSession.ts';

it.each([
  { what: 'an empty session, also when the answer that names it got lost', last_seq: 0, count: 1 },
  { what: 'one of which nobody had heard yet', last_seq: 0, isNews: true, count: 1 },
  { what: 'none to which the message has come after all', last_seq: 3, count: 0 },
])('deletes with a task $what', async ({ last_seq, isNews = false, count }) => {
  const session = fakeSession({ session_id: 's1', client_request_id: 'k1', last_seq });
  const { app, bodiesOf } = startFakeSessionApp({
    answers: { 'session.GetSession': () => session },
  });
  const delta = async () => app.stores.sessions.upsertSessions([session]);
  if (!isNews) await delta();
  const fakeSync = { delta, removeSession: () => {} };
  const sync = fakeSync as unknown as Parameters<typeof dropSession>[0]['sync'];
  await dropSession({ app, sync }, { creation: { key: 'k1', request: { harness: 'codex' } } });
  await settlePromises();
  expect(bodiesOf('session.Delete')).toHaveLength(count);
});
