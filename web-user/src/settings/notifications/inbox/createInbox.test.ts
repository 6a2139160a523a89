/*
 * Runs createInbox against a fake service, clock, socket and page, so that time passes and news
 * arrives just when a test says so. openInbox wires these up, waits for the first list and returns
 * the levers: add changes the service, tell and add can push events, and hold lets an answer be
 * overtaken by later changes. The first tests fix single cases. The last plays random steps and
 * then compares the inbox with the service.
 */
import type { ListNotificationsResponse, Notification } from '@qd/contracts/notification.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import { HttpAbortError, type AbortSignalLike } from '@qd/core/runtime.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { fakeNotification, fakeNotifications } from '#testing/fakeNotifications.ts';
import { createInbox } from './createInbox.ts';

/**
 * An answer may be a plain value or a promise. Some tests copy or spread the usual answers
 * directly and so rely on their being plain.
 */
type Answer = (request: Record<string, unknown>, signal: AbortSignalLike) => unknown;

const MINUTE_MS = 60_000;

/** An inbox of `count` notifications that the service has had before. */
async function openInbox({ count = 0, answer }: { count?: number; answer?: Answer } = {}) {
  // Newest first, as the inbox shows them: a count of 3 gives n002, n001, n000. The fake service
  // works on this same array, so what add puts in front appears in its next list.
  const kept = Array.from({ length: count }, (_, n) => fakeNotification(n)).toReversed();
  const service: Record<string, Answer> = fakeNotifications(kept);
  if (answer) service['notify.ListNotifications'] = answer;
  const scheduler = createFakeScheduler();
  const events = createListeners<SocketEvent>();
  const statuses = createListeners<ConnectionStatus>();
  const visibility = createListeners<void>();
  const delivered: string[] = [];
  const failures: unknown[] = [];
  let isVisible = true;

  // The operation is looked up at the time of the call, so a test can swap an answer long after
  // the inbox was opened.
  const inbox = createInbox({
    call: (async (operation, request, { signal } = {}) =>
      service[operation]!(request as Record<string, unknown>, signal!)) as ApiClient['call'],
    realtime: {
      connectionStatus: 'open',
      onUserEvent: events.add,
      onStatusChange: statuses.add,
    },
    page: { isVisible: () => isVisible, onVisibilityChange: visibility.add },
    scheduler,
    deliver: ({ notification_id }) => delivered.push(notification_id),
    onReadFailure: (error) => failures.push(error),
  });
  const close = inbox.open();
  await scheduler.advance(0);

  /** Keeps the next answer back, as it is now, until the returned function is called. */
  function hold(operation: 'notify.ListNotifications' | 'notify.MarkRead') {
    // Whatever answers now is kept, be it a fake of the test or an earlier hold, and is put back
    // at the first call, so one hold delays one answer.
    const usual = service[operation]!;
    const release = Promise.withResolvers<void>();
    service[operation] = async (request, signal) => {
      service[operation] = usual;
      // The service acts on the request at once and just its answer is late. A held MarkRead has
      // therefore marked its items already, and its count is the one from before the wait.
      const told = await usual(request, signal);
      await release.promise;
      return told;
    };
    return async () => {
      release.resolve();
      await scheduler.advance(0);
    };
  }

  return {
    ...{ inbox, close, service, scheduler, delivered, failures, hold },
    state: inbox.getState,
    /** The service has a new one, and may say so. */
    add: (n: number, isTold = false, fields: Partial<Notification> = {}): void => {
      const notification = fakeNotification(n, fields);
      kept.unshift(notification);
      // The event carries a copy, so that a later change to the service's own object can't reach
      // the inbox unnoticed.
      if (isTold) events.emit({ type: 'notify.created', payload: structuredClone(notification) });
    },
    tell: (type: string, payload: object) => events.emit({ type, payload }),
    show: async (on: boolean): Promise<void> => {
      isVisible = on;
      visibility.emit();
      await scheduler.advance(0);
    },
    connect: async (): Promise<void> => {
      statuses.emit('open');
      await scheduler.advance(0);
    },
    // The status goes away and comes back with no time between, so what follows is due to the
    // reconnection and not to the minute's poll.
    loseConnection: async (): Promise<void> => {
      statuses.emit('reconnecting');
      statuses.emit('open');
      await scheduler.advance(0);
    },
  };
}

it('delivers what comes after the first list, each once, pushed or found', async () => {
  const { add, delivered, scheduler, state } = await openInbox({ count: 120 });
  // The first list is the starting point and delivers nothing. A page holds 50, while the count
  // covers all 120.
  expect([delivered, state().items.length, state().unread]).toEqual([[], 50, 120]);
  add(120, true);
  expect(delivered).toEqual(['n120']);
  // More than a page: the service tells it from the oldest on.
  for (let n = 121; n < 180; n += 1) add(n);
  await scheduler.advance(MINUTE_MS);
  // One was pushed and 59 found by the poll, n120 to n179. Comparing the whole list also shows
  // that n120, pushed and later listed, isn't told twice.
  expect(delivered.toSorted()).toEqual(Array.from({ length: 60 }, (_, n) => `n${120 + n}`));
  expect([state().items[0]?.notification_id, state().unread]).toEqual(['n179', 180]);
});

it('delivers at once what comes while it asks', async () => {
  const { add, delivered, scheduler, service } = await openInbox({ count: 1 });
  const usual = service['notify.ListNotifications']!;
  service['notify.ListNotifications'] = (request, signal) => {
    // The copy is made before n001 is added, so this answer lacks it. The usual answer is back in
    // place by then, and n001 must still come within the same minute.
    const told = structuredClone(usual(request, signal));
    service['notify.ListNotifications'] = usual;
    add(1);
    return told;
  };
  await scheduler.advance(MINUTE_MS);
  expect(delivered).toEqual(['n001']);
});

// In the first case there is no list to compare with, in the second the list already has n000. A
// push counts as news in both.
it.each<{ when: string; answer?: Answer }>([
  { when: 'before the first list has come', answer: () => Promise.reject(new Error('Cut')) },
  { when: 'after a list that has it already' },
])('delivers what is pushed $when', async ({ answer }) => {
  const { tell, delivered } = await openInbox({ count: 1, answer });
  tell('notify.created', fakeNotification(0));
  expect(delivered).toEqual(['n000']);
});

it('takes all for new after an empty first list', async () => {
  const { add, delivered, scheduler } = await openInbox();
  // 70 are more than a page of 50, and the empty list left no known item at which to stop looking.
  for (let n = 0; n < 70; n += 1) add(n);
  await scheduler.advance(MINUTE_MS);
  expect(delivered).toHaveLength(70);
});

it('asks nothing while nobody looks, but tells whoever is away after a break', async () => {
  const { add, delivered, scheduler, show, loseConnection } = await openInbox({ count: 1 });
  await show(false);
  add(1);
  // Five polls would have been due by now; a hidden page lets them pass.
  await scheduler.advance(5 * MINUTE_MS);
  expect(delivered).toEqual([]);
  await loseConnection();
  // The page is still hidden here: a reconnection asks regardless, since pushes may have been
  // missed.
  expect(delivered).toEqual(['n001']);
  add(2);
  await show(true);
  expect(delivered).toEqual(['n001', 'n002']);
});

it('asks again by itself after a failure, and on the first connection for what came before it', async () => {
  const { add, service, hold, connect, scheduler, state } = await openInbox({ count: 1 });
  const usual = service['notify.ListNotifications']!;
  service['notify.ListNotifications'] = () => Promise.reject(new NetworkError());
  await connect();
  expect(state().failed).toBe(true);
  service['notify.ListNotifications'] = usual;
  add(1);
  // Nothing from outside prompts this: within a second of the failure the inbox has asked again.
  await scheduler.advance(1000);
  expect(state()).toMatchObject({ failed: false, unread: 2 });

  // The poll's answer is taken before n002 is added and then held. Connecting must lead to another
  // question although one is still open, or the count would stay at 2.
  const release = hold('notify.ListNotifications');
  await scheduler.advance(MINUTE_MS);
  add(2);
  await connect();
  await release();
  expect(state().unread).toBe(3);
});

it('drops a list that knows nothing of what has changed since', async () => {
  const { inbox, service, add, tell, scheduler, hold, state } = await openInbox({ count: 3 });
  const changes = {
    'a push': async () => add(3, true),
    'read here': () => inbox.markRead(['n003']),
    // Marks the item at the service first and then pushes the event, which names it by ref and not
    // by id.
    async 'read elsewhere'() {
      await service['notify.MarkRead']!(
        { notification_ids: ['n002'] },
        new AbortController().signal,
      );
      tell('notify.read', { ref: 'session:s2', read_at: 'then', unread_count: 2 });
    },
  };
  const seen: unknown[] = [];
  for (const change of Object.values(changes)) {
    // In each round a poll is started and held, the change happens, and then the outdated list
    // arrives. The state is noted before and after that arrival, and both notes must agree.
    const release = hold('notify.ListNotifications');
    await scheduler.advance(MINUTE_MS);
    await change();
    seen.push([state().items.length, state().unread]);
    await release();
    seen.push([state().items.length, state().unread]);
  }
  expect(seen).toEqual([4, 4, 3, 3, 2, 2].map((unread) => [4, unread]));
});

it('counts by the latest of overlapping answers', async () => {
  const { inbox, hold, scheduler, state } = await openInbox({ count: 3 });
  // The held answer counts 2 unread, 3 less n000. Marking everything overtakes it with 0, and the
  // late 2 must not win.
  const release = hold('notify.MarkRead');
  const first = inbox.markRead(['n000']);
  await inbox.markRead('all');
  await release();
  expect([await first, state().unread]).toEqual([true, 0]);
  await scheduler.advance(0);
});

it('believes no count that is older than what it knows: a lost answer is told again much later', async () => {
  const { inbox, service, scheduler, state } = await openInbox({ count: 3 });
  const usual = service['notify.MarkRead']!;
  service['notify.MarkRead'] = async (...request) => {
    await usual(...request);
    // The item does get marked, but the answer claims 9 unread where three exist. The right number
    // is 3 less 1.
    return { unread_count: 9 };
  };
  await inbox.markRead(['n000']);
  await scheduler.advance(0);
  expect(state().unread).toBe(2);
});

it('counts what was read elsewhere while its own answer was on its way', async () => {
  const { inbox, service, hold, tell, scheduler, state } = await openInbox({ count: 2 });
  const release = hold('notify.MarkRead');
  // This call uses up the hold, so the direct call to the service below gets its answer at once.
  void inbox.markRead(['n000']);
  const signal = new AbortController().signal;
  const answer = await service['notify.MarkRead']!({ notification_ids: ['n001'] }, signal);
  tell('notify.read', { notification_ids: ['n001'], read_at: 'then', ...(answer as object) });
  await release();
  await scheduler.advance(0);
  // The held answer says 1, from before n001 was read elsewhere; the event has said 0, and that
  // has to stand.
  expect(state().unread).toBe(0);
});

it('goes through the pages of a filter, and keeps them when it asks again', async () => {
  const { inbox, scheduler, state } = await openInbox({ count: 120 });
  // The newest is read first, so that the unread filter has something to leave out: 119 remain,
  // led by n118.
  await inbox.markRead(['n119']);
  inbox.chooseFilter(true);
  expect([state().items, state().loading]).toEqual([[], true]);
  await scheduler.advance(0);
  await inbox.more();
  await scheduler.advance(MINUTE_MS);
  const { items, unread, cursor } = state();
  // Two pages of 50 run from n118 down to n019, whose id is then the cursor. The poll in between
  // must not cut the list back to one page.
  expect([items.length, items[0]?.notification_id, unread]).toEqual([100, 'n118', 119]);
  expect(cursor).toBe('n019');
});

it('says that nothing came only where nothing is in view', async () => {
  // Never answers by itself and ends when the signal is aborted, so the inbox's own time limit is
  // what is tested.
  const late: Answer = (_request, signal) =>
    new Promise<ListNotificationsResponse>((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(new HttpAbortError()));
    });
  const first = await openInbox({ answer: late });
  await first.scheduler.advance(20_000);
  await first.inbox.markRead('all');
  // Marking succeeds, yet it brings no list, so the failure stays.
  expect(first.state()).toMatchObject({ failed: true, loading: false });

  const { service, scheduler, state, close } = await openInbox({ count: 2 });
  service['notify.ListNotifications'] = late;
  await scheduler.advance(MINUTE_MS + 20_000);
  // The poll ran into the time limit too, but with two items in hand that isn't reported as a
  // failure.
  expect(state()).toMatchObject({ failed: false, busy: false });
  service['notify.ListNotifications'] = () => Promise.reject(new Error('Down'));
  await scheduler.advance(MINUTE_MS);
  expect(state()).toMatchObject({ failed: true, items: [{}, {}] });
  close();
  // A timer left after closing would go on asking for an inbox that nobody holds.
  expect(scheduler.pendingCount()).toBe(0);
});

it('keeps unread what the service didn’t mark, and shows pushes in the user’s language', async () => {
  initI18n({ initial: 'en' });
  const { inbox, add, service, failures, state } = await openInbox({ count: 1 });
  service['notify.MarkRead'] = () => Promise.reject(new Error('Down'));
  // A refusal comes back as false, not as a rejection. It is reported once through onReadFailure,
  // and the item stays unread.
  expect(await inbox.markRead('all')).toBe(false);
  expect([failures.length, state().unread, state().markingAll]).toEqual([1, 1, false]);
  // The English title replaces the Chinese one; the summary has no English counterpart and stays
  // as it is.
  add(1, true, { title: '完成', title_en: 'Done', summary: '茶铺' });
  // Pushed through another channel, this one must not be listed: the second row below is the one
  // from openInbox.
  add(2, true, { channel: 'mail' });
  expect(state().items.map(({ title, summary }) => [title, summary])).toEqual([
    ['Done', '茶铺'],
    [undefined, undefined],
  ]);
});

/**
 * Adding has weight 3 against 1 for each of the eight others, so about 3 steps in 11 add something
 * for the rest to work on.
 */
const step = fc.oneof(
  { weight: 3, arbitrary: fc.record({ do: fc.constant('add' as const), isTold: fc.boolean() }) },
  fc.record({ do: fc.constant('read' as const), n: fc.nat(12) }),
  fc.record({ do: fc.constant('readElsewhere' as const), n: fc.nat(12), isTold: fc.boolean() }),
  fc.record({ do: fc.constant('readAll' as const) }),
  fc.record({
    do: fc.constant('hold' as const),
    operation: fc.constantFrom('notify.ListNotifications', 'notify.MarkRead' as const),
  }),
  fc.record({ do: fc.constant('release' as const) }),
  fc.record({ do: fc.constant('show' as const), on: fc.boolean() }),
  fc.record({ do: fc.constant('loseConnection' as const) }),
  fc.record({ do: fc.constant('wait' as const) }),
);
/**
 * Derived from the generator, so that a new kind of step won't compile until `play` below has a
 * handler for it.
 */
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

it('ends with what the service has, each told once, whatever was late or lost', async () => {
  await fc.assert(
    fc.asyncProperty(fc.nat(3), fc.array(step, { maxLength: 25 }), async (before, steps) => {
      const page = await openInbox({ count: before });
      const { inbox, service, scheduler, delivered, state, close } = page;
      const held: (() => Promise<void>)[] = [];
      // How many exist so far, and so also the number of the next one.
      let count = before;
      /** Something has changed that the page hasn't been told. */
      let isBehind = false;
      let isShown = true;
      // The remainder maps any number to an existing item: with 5 there, 12 becomes 2. With none
      // it would be NaN, so callers check the count first.
      const idOf = (n: number) => fakeNotification(n % count).notification_id;
      const play: { [Do in Step['do']]: (step: Extract<Step, { do: Do }>) => unknown } = {
        add({ isTold }) {
          page.add(count, isTold);
          count += 1;
          // Once set it stays set, even if a poll has caught up since. That merely skips the early
          // comparison at the end.
          isBehind ||= !isTold;
        },
        // Not awaited: its answer may be held, and the step that releases it comes later in the
        // same loop.
        read: ({ n }) => count > 0 && void inbox.markRead([idOf(n)]),
        readAll: () => void inbox.markRead('all'),
        readElsewhere({ n, isTold }) {
          if (count === 0) return;
          const notification_ids = [idOf(n)];
          const signal = new AbortController().signal;
          const answer = service['notify.MarkRead']!({ notification_ids }, signal);
          // If this call ran into a hold, the answer is a promise and has no count yet to push, so
          // the change passes as unheard.
          const isHeard = isTold && !(answer instanceof Promise);
          if (isHeard) page.tell('notify.read', { notification_ids, read_at: 'then', ...answer! });
          isBehind ||= !isHeard;
        },
        hold: ({ operation }) => held.push(page.hold(operation)),
        // Releases the oldest hold first, and does nothing when there is none.
        release: () => held.shift()?.(),
        async show({ on }) {
          isShown = on;
          await page.show(on);
        },
        loseConnection: page.loseConnection,
        wait: () => scheduler.advance(MINUTE_MS),
      };
      for (const next of steps) {
        await (play[next.do] as (step: Step) => unknown)(next);
        await scheduler.advance(0);
      }

      async function expectSame(): Promise<void> {
        // At most 3 + 25 = 28 items can exist, fewer than a page of 50, so one answer holds them
        // all.
        const list = service['notify.ListNotifications']!({}, new AbortController().signal);
        const { items, unread_count } = (await list) as ListNotificationsResponse;
        const marks = (all: readonly Notification[]) =>
          all.map(({ notification_id, read_at }) => [notification_id, Boolean(read_at)]);
        expect([marks(state().items), state().unread]).toEqual([marks(items), unread_count]);
      }
      // Holds that no call has used yet are released as well; otherwise the next question, also
      // the one in expectSame, would wait forever.
      for (const release of held) await release();
      // A hidden page doesn't poll, so it has to be in view before it can be expected to catch up.
      if (!isShown) await page.show(true);
      // When the page was told of every change, it must agree already, without a reconnection to
      // help it.
      if (!isBehind) await expectSame();
      await page.loseConnection();
      await scheduler.advance(3 * MINUTE_MS);
      await expectSame();
      // Those from before the opening are left out, as they must never be delivered. Comparing
      // sorted lists, not sets, catches duplicates as well as gaps.
      const added = Array.from({ length: count - before }, (_, n) => fakeNotification(before + n));
      const ids = added.map(({ notification_id }) => notification_id);
      expect(delivered.toSorted()).toEqual(ids.toSorted());
      close();
    }),
    { numRuns: 200 },
  );
});
