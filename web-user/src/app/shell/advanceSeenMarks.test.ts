import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { fakeEvent, fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it, vi } from 'vitest';
import { advanceSeenMarks } from './advanceSeenMarks.ts';

const quiet = (seq: number) => fakeEvent(seq, 'status', { status: 'flushed' });
const resumed = fakeEvent(12, 'message', { role: 'user', clientMsgId: 'qd_auto_resume_1' });
const reply = (seq: number) => fakeEvent(seq, 'message', { role: 'assistant', text: 'Done' });

interface Unread {
  seen?: number;
  messages?: PersistedEvent[];
}

async function lookAt({ seen = 10, messages = [quiet(11)] }: Unread = {}) {
  const stores = createStores();
  const marks = new Map([['s1', seen]]);
  const call = vi.fn(async () => ({ messages }));
  const sync = { data: { getState: () => ({ seen: marks }) }, markSeen: vi.fn() };
  advanceSeenMarks({ call: call as ApiClient['call'], stores, sync });
  let revision = 0;
  const setLastSeq = async (last_seq: number) => {
    revision += 1;
    stores.sessions.upsertSessions([fakeSession({ last_seq, revision })]);
    await settlePromises();
  };
  stores.sidebar.setState({ unreadBySession: { s1: 1 } });
  await setLastSeq(13);
  return { call, marks, markedSeen: sync.markSeen.mock.calls, setLastSeq };
}

it.each([
  { messages: [reply(12), quiet(11), quiet(13)], marked: [['s1', 11]] },
  { messages: [quiet(11), resumed, quiet(13)], marked: [['s1', 13]] },
  { messages: [reply(11), quiet(12)], marked: [] },
  { seen: 10.5, marked: [], why: 'the user has marked it as unread' },
])('passes only what there is nothing to read in: $marked', async ({ marked, ...events }) => {
  expect((await lookAt(events)).markedSeen).toEqual(marked);
});

it('looks once at each state of a session, unless that fails', async () => {
  const { call, setLastSeq, marks, markedSeen } = await lookAt();
  await setLastSeq(13);
  expect(call).toHaveBeenCalledTimes(1);

  call.mockRejectedValueOnce(new Error('down'));
  await setLastSeq(14);
  await setLastSeq(14);
  expect(call).toHaveBeenCalledTimes(3);

  // Read by the user while the events were on their way.
  markedSeen.length = 0;
  const late = setLastSeq(15);
  marks.set('s1', 15);
  await late;
  expect(markedSeen).toEqual([]);
});
