/*
 * Checks which chats count as unread, and how the marks behind that are stored and shared. A mark
 * is the sequence number up to which a chat was seen, and a chat is behind when its `last_seq` is
 * higher. Each test starts one or more sidebars over a fake storage, changes marks or lets news
 * arrive, and then compares the unread ids with what was stored. Two sidebars over the same
 * storage stand for two pages of one device.
 */
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { expect, it, vi } from 'vitest';
import { chat, startFakeSidebar } from '#testing/fakeSidebar.ts';

const SEEN = 'sidebar.seen';
const withSeen = (seen: unknown, more = {}) =>
  createFakeStorage({ prefs: { [SEEN]: seen, ...more } });

it('shows as new what came after the user looked, but not what still runs', async () => {
  const { unread, tell, sync } = await startFakeSidebar({
    storage: withSeen({ behind: 4, runs: 4, done: 7 }),
    sessions: [
      chat('behind', 1, { last_seq: 7 }),
      chat('runs', 2, { last_seq: 7, state: 'running' }),
      chat('done', 3, { last_seq: 7 }),
      // Met for the first time: it counts as read up to here.
      chat('new', 4, { last_seq: 7 }),
    ],
  });
  // Only `behind` qualifies: 4 is below 7, `done` has 7 of 7, and `runs` is behind but still
  // running.
  expect(unread()).toEqual(['behind']);
  await tell({ session_id: 'new', last_seq: 8, revision: 2 });
  expect(unread().toSorted()).toEqual(['behind', 'new']);

  // Having seen up to 3 doesn't make a chat read whose last number is 7.
  sync.markSeen('behind', 3);
  expect(sync.isUnread('behind')).toBe(true);
  sync.markRead('behind');
  sync.markUnread('done');
  expect(unread().toSorted()).toEqual(['done', 'new']);
  const { seen } = sync.data.getState();
  // Marking as unread puts the mark half a step below the last number, 7 - 0.5 = 6.5, so seeing 7
  // clears it again.
  expect([seen.get('behind'), seen.get('done')]).toEqual([7, 6.5]);
  sync.markSeen('done', 7);
  expect(sync.isUnread('done')).toBe(false);
});

it('writes only its own changes over what another page has stored', async () => {
  const storage = withSeen({ s1: 1 });
  const sessions = [chat('s1', 1, { last_seq: 5 }), chat('s2', 2, { last_seq: 5 })];
  const here = await startFakeSidebar({ storage, sessions });
  const there = await startFakeSidebar({ storage, sessions });
  here.sync.markRead('s1');
  await settlePromises();
  // This page started when s1 was stored as 1. Writing its whole map would bring that 1 back over
  // the 5.
  there.sync.markUnread('s2');
  await settlePromises();
  expect(storage.dump('prefs')[SEEN]).toEqual({ s1: 5, s2: 4.5 });
});

it('takes over the marks of older versions once, where there are none', async () => {
  const legacySeen = vi.fn(() => ({ s1: 2, s2: 2, odd: 'x' }));
  const sessions = [chat('s1', 1, { last_seq: 5 }), chat('s2', 2, { last_seq: 5 })];
  const storage = withSeen({ s1: 5 });
  const { unread } = await startFakeSidebar({ storage, sessions, legacySeen });
  // For s1 the stored 5 wins over the old 2. For s2 nothing was stored, so the old 2 applies, and
  // 2 of 5 is unread.
  expect(unread()).toEqual(['s2']);
  expect(storage.dump('prefs')).toMatchObject({ [SEEN]: { s1: 5, s2: 2 } });
  // A second start over the same storage must find that the takeover is done, without asking for
  // the old marks.
  await startFakeSidebar({ storage, sessions, legacySeen });
  expect(legacySeen).toHaveBeenCalledOnce();
});

it('works without a storage, and writes over nothing that it couldn’t read', async () => {
  const storage = withSeen({ s1: 3 });
  const read = vi.spyOn(storage, 'get').mockRejectedValue(new Error('Broken'));
  const sessions = [chat('s1', 1, { last_seq: 5 }), chat('s2', 2, { last_seq: 5 })];
  const { sync, unread, groups } = await startFakeSidebar({ storage, sessions });
  expect(groups()['cloud:p1']).toEqual(['s2', 's1']);
  sync.markUnread('s2');
  await settlePromises();
  // With nothing readable, s1 counts as read. The new mark for s2 works in memory, but isn't
  // written, since the stored marks are still unknown.
  expect([unread(), storage.dump('prefs')]).toEqual([['s2'], { [SEEN]: { s1: 3 } }]);

  read.mockRestore();
  await sync.reload();
  // Once the storage can be read, its 3 for s1 replaces the assumption that it was read, and the
  // mark that had to wait for s2 is written beside it.
  expect(unread().toSorted()).toEqual(['s1', 's2']);
  expect(storage.dump('prefs')[SEEN]).toEqual({ s1: 3, s2: 4.5 });
});

it('leaves a chat read that was read when the user moved it, and another one unread', async () => {
  const alone = { project_id: '', standalone: true, last_seq: 5 };
  const { sync, answers, unread, tell, hold } = await startFakeSidebar({
    storage: withSeen({ read: 5, behind: 3 }),
    sessions: [chat('read', 1, alone), chat('behind', 2, alone)],
  });
  // The move itself raises `last_seq` from 5 to 6, which alone would make a read chat look unread.
  answers['session.MoveToProject'] = ({ session_id, project_id }) =>
    chat(session_id, 9, { project_id, last_seq: 6, revision: 2 });
  answers['session.NoteRegroup'] = () => ({ seq: 7 });
  // The move is in the news before it is answered.
  const release = hold('session.MoveToProject');
  const move = sync.moveToProject('read', 'p1');
  // The news brings number 6 while the move's answer is still held, so the chat must already count
  // as read here, not only after the answer.
  await tell(chat('read', 9, { last_seq: 6, revision: 2 }));
  expect(unread()).toEqual(['behind']);
  await release();
  await move;
  await sync.moveToProject('behind', 'p1');
  expect(unread()).toEqual(['behind']);
  const note = { session_id: 'read', from_group: 'p1', to_group: 'none' };
  expect(await sync.noteRegroup(note)).toBe(7);
  const { seen } = sync.data.getState();
  // The note's number 7 moved the mark of the read chat along, while the chat that was behind
  // keeps its 3.
  expect([seen.get('read'), seen.get('behind')]).toEqual([7, 3]);
  answers['session.NoteRegroup'] = () => Promise.reject(new Error('Down'));
  // A failed note gives undefined instead of rejecting.
  expect(await sync.noteRegroup(note)).toBeUndefined();
});

it('follows what the user has read on another page of this device', async () => {
  const storage = createFakeStorage();
  const sessions = [chat('s1', 1, { last_seq: 3 })];
  const [here, there] = [
    await startFakeSidebar({ storage, sessions }),
    await startFakeSidebar({ storage, sessions }),
  ];
  for (const { tell } of [here, there]) await tell({ session_id: 's1', last_seq: 8, revision: 2 });
  here.sync.markRead('s1');
  await settlePromises();
  // The other page isn't told of the change: it still shows the chat as unread until it looks at
  // the storage again, which it does when it comes back into view.
  expect(there.unread()).toEqual(['s1']);
  await there.show(true);
  expect(there.unread()).toEqual([]);
});
