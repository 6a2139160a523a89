/*
 * Pins down how a shown session results from records, news and the user's wishes. The first table
 * calls the staleness check directly. The other tests go through a sessions store that `setUp`
 * fills, then read what shows and whether the session is in doubt. Their order of calls matters:
 * an answer settles only what was known when its question began, so `ask` stands before or after
 * the news accordingly.
 */
import type { Session } from '@qd/contracts/session.ts';
import { describe, expect, it } from 'vitest';
import { fakeSession } from '../testing/fixtures.ts';
import { isStaleSessionRecord, type SessionNews } from './knownSession.ts';
import { createSessionsStore, selectDoubted } from './sessions.ts';

describe('isStaleSessionRecord', () => {
  const early = '2026-01-01T00:00:00Z';
  const late = '2026-01-02T00:00:00Z';
  // Two revisions decide alone, and equal ones count as stale. Without them, a rise in epoch or
  // seq outweighs a fall: epoch 4 to 5 with seq 12 to 10 gives the signs 1 and -1, and the 1 wins.
  // Times come last, and `?` parses to `NaN`, which is never less than anything, so that record
  // isn't stale.
  it.each<{ held: Partial<Session>; incoming: Partial<Session>; isStale: boolean; why: string }>([
    { held: { revision: 3 }, incoming: { revision: 3 }, isStale: true, why: 'the same revision' },
    {
      held: { revision: 3, updated_at: early },
      incoming: { revision: 2, updated_at: late },
      isStale: true,
      why: 'an older revision, whatever its time',
    },
    {
      held: { control_epoch: 4, last_seq: 12 },
      incoming: { control_epoch: 5, last_seq: 10 },
      isStale: false,
      why: 'a newer epoch, though its log is shorter',
    },
    { held: { last_seq: 12 }, incoming: { last_seq: 10 }, isStale: true, why: 'a shorter log' },
    { held: { updated_at: late }, incoming: { updated_at: early }, isStale: true, why: 'older' },
    { held: { updated_at: late }, incoming: { updated_at: '?' }, isStale: false, why: 'no time' },
  ])('$isStale for $why', ({ held, incoming, isStale }) => {
    // Has no revision, epoch, seq or time, so each case is decided by the fields that it names.
    const bare = { session_id: 's1', state: 'idle' } as const;
    expect(isStaleSessionRecord({ ...bare, ...held }, { ...bare, ...incoming })).toBe(isStale);
  });
});

/** A store that holds one session, and how it shows and stands there. */
function setUp(...held: Session[]) {
  const store = createSessionsStore();
  store.upsertSessions(held);
  return {
    store,
    hear: (news: SessionNews) => store.receiveNews('s1', { session_id: 's1', ...news }),
    shown: () => store.getState().byId.get('s1'),
    isDoubted: () => selectDoubted(store.getState()).length > 0,
  };
}

describe('news of a session', () => {
  // Revision 1 sets the scale for the table: news of revision 2 follows directly and joins the
  // record, revision 3 leaves a gap and so a doubt, and revision 1 is stale. A state without a
  // revision can't be placed, so it stays in doubt too.
  const held = fakeSession({ title: 'Held', harness: 'codex', revision: 1 });
  const whole = fakeSession({ state: 'running', project_id: 'p2', revision: 5 });
  it.each<{
    what: string;
    before?: Session;
    news: SessionNews;
    after?: Session;
    isDoubted?: boolean;
  }>([
    {
      what: 'a state alone',
      before: held,
      news: { state: 'running' },
      after: { ...held, state: 'running' },
      isDoubted: true,
    },
    { what: 'a state that shows already', before: held, news: { state: 'idle' }, after: held },
    { what: 'changes of an unknown session', news: { title: 'New', revision: 7 } },
    { what: 'a whole record', before: held, news: whole, after: whole },
    { what: 'a whole record of an unknown session', news: whole, after: whole },
    {
      what: 'the next changes',
      before: held,
      news: { title: 'New', revision: 2 },
      after: { ...held, title: 'New', revision: 2 },
    },
    {
      what: 'changes after some that were missed',
      before: held,
      news: { title: 'New', revision: 3 },
      after: { ...held, title: 'New', revision: 3 },
      isDoubted: true,
    },
    { what: 'old changes', before: held, news: { title: 'Old', revision: 1 }, after: held },
  ])('takes in $what', ({ before, news, after, isDoubted: expected = false }) => {
    const { store, hear, shown, isDoubted } = setUp(...(before ? [before] : []));
    hear(news);
    expect([shown(), isDoubted()]).toEqual([after, expected]);

    // The same news again must leave the very same state object, even while the first telling
    // still stands above the record in doubt.
    const state = store.getState();
    hear(news);
    expect(store.getState()).toBe(state);
  });

  it('hide nothing that was missed before them', () => {
    const { store, hear, shown, isDoubted } = setUp(held);
    // Revision 2 is missing between the record and this news, so the news waits above the record.
    // When revision 2 arrives, it replaces the record without dropping the later news, which now
    // follows directly (3 = 2 + 1) and joins it.
    hear({ state: 'running', revision: 3 });
    const missed = { ...held, title: 'Missed', revision: 2 };
    store.upsertSessions([missed]);
    expect(shown()).toEqual({ ...missed, state: 'running', revision: 3 });
    expect(isDoubted()).toBe(false);
  });

  it('that say too little are settled by an answer that was asked for after them', () => {
    const { store, hear, shown } = setUp(held);
    const early = store.ask('s1');
    hear({ state: 'running' });
    const late = store.ask('s1');
    // This question began before the news, so its answer can't speak for the news, which stays.
    early(held);
    expect(shown()?.state).toBe('running');
    // The record has the same revision as the held one and is no news by itself. The answer still
    // removes the running state, because that was known when the question began.
    late(held);
    expect(shown()).toBe(held);
  });

  it('never bring back a session that was deleted', () => {
    const { store, hear, shown } = setUp(held);
    const answer = store.ask('s1');
    store.removeSession('s1');
    // News, a pending answer and a plain record each try to bring the session back; the set of
    // removed ids stops all three.
    hear(whole);
    answer(whole);
    store.upsertSessions([whole]);
    expect(shown()).toBeUndefined();
  });
});

describe('a change of the user', () => {
  const held = fakeSession({ title: 'Old', revision: 1 });
  const named = (title: string, revision: number) => fakeSession({ title, revision });

  it('shows above all news until the service tells the same', () => {
    const { store, hear, shown, isDoubted } = setUp(held);
    const answer = store.wish([['s1', { title: 'Mine' }]]);
    hear({ state: 'running', revision: 2 });
    expect(shown()).toMatchObject({ title: 'Mine', state: 'running' });
    // Made, but not yet told: the record still has the old title, so the wish stays on top and the
    // session is in doubt until revision 3 says `Mine`.
    answer(() => true);
    expect([shown()?.title, isDoubted()]).toEqual(['Mine', true]);
    hear(named('Mine', 3));
    expect([shown(), isDoubted()]).toEqual([named('Mine', 3), false]);
  });

  it('is taken back when it fails, until the service tells that it was made', () => {
    const { store, shown, isDoubted } = setUp(held);
    const answers = ['First', 'Second'].map((title) => store.wish([['s1', { title }]]));
    // Failed wishes no longer show, yet they are kept as a doubt, since the service may have made
    // the change before the failure.
    for (const answer of answers) answer(() => false);
    expect([shown()?.title, isDoubted()]).toEqual(['Old', true]);
    // Asked after both failures, so the answer drops both wishes, whichever title it brings.
    store.ask('s1')(named('First', 2));
    expect([shown()?.title, isDoubted()]).toEqual(['First', false]);
  });
});
