/*
 * Pins down when a notification becomes a system message, and what that message holds. `start`
 * builds a delivery on a fake platform and clock and collects the messages of client and browser
 * in one list, so the tests can compare what was shown and in which order. Ends of work are held
 * back for DONE_BATCH_MS, so tests about them have to advance the clock; what needs the user shows
 * without that.
 */
import type { Notification } from '@qd/contracts/notification.ts';
import type { NotifyRequest } from '@qd/core/ipc/records.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { fakeNotification } from '#testing/fakeNotifications.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { createNotificationDelivery, DONE_BATCH_MS } from './createNotificationDelivery.ts';

const allOn = {
  permission: 'full',
  browser: true,
  done: true,
  attention: true,
  error: true,
} as const;

function start({ isClient = true, isVisible = false } = {}) {
  const shown: NotifyRequest[] = [];
  const platform = fakePlatform();
  platform.caps = { ...platform.caps, isClient };
  platform.notify.show = async (request) => void shown.push(request);
  const scheduler = createFakeScheduler();
  const delivery = createNotificationDelivery({
    ...{ platform, scheduler, isVisible: () => isVisible, goTo: () => {} },
    showInBrowser: (request) => shown.push(request),
  });
  // `n` sets the notification's id and session, as in n002 and s2. `more` is spread last, so it
  // can override the preferences or the path.
  const deliver = (fields: Partial<Notification>, n = 1, more: object = {}) =>
    delivery.deliver({
      ...{ notification: fakeNotification(n, fields), preferences: allOn, path: '/' },
      ...more,
    });
  return { shown, scheduler, delivery, deliver };
}

beforeEach(() => void initI18n({ initial: 'en' }));

it('tells at once what needs the user, and together what is done', async () => {
  const { shown, scheduler, deliver } = start();
  deliver({}, 1);
  await scheduler.advance(500);
  deliver({ kind: 'approval', summary: 'npm test' }, 2);
  deliver({ kind: 'schedule_completed', ref: 'schedule:t1', title: 'Report' }, 3);
  // The end delivered 500 ms earlier is still held back, and the approval doesn't wait for it.
  expect(shown).toEqual([
    { title: 'Approval needed', body: 'npm test', tag: 'n002', sessionId: 's2' },
  ]);
  await scheduler.advance(DONE_BATCH_MS);
  const body = 'Task completed · Report';
  const route = '/settings/inbox';
  expect(shown[1]).toEqual({ title: '2 tasks completed', body, tag: 'done-batch', route });

  // An end that is alone in its batch keeps its own tag and leads to its session, not to the
  // inbox.
  deliver({}, 1);
  await scheduler.advance(DONE_BATCH_MS);
  expect(shown[2]).toMatchObject({ tag: 'session_completed:session:s1', sessionId: 's1' });
});

it('stays silent about what is off, read, in view, or the inbox’s alone', async () => {
  const { shown, scheduler, deliver, delivery } = start({ isVisible: true });
  // From here on each call has one reason of its own to stay silent, so a check that gets lost
  // shows up as an entry in `shown`.
  deliver({ kind: 'approval' }, 1, { preferences: { ...allOn, browser: false } });
  deliver({ kind: 'approval' }, 1, { preferences: { ...allOn, attention: false } });
  deliver({ kind: 'approval', read_at: 'then' });
  deliver({ kind: 'env_missing' });
  deliver({ kind: 'approval' }, 1, { path: '/sessions/s1' });
  deliver({ kind: 'schedule_failed', ref: 'schedule:t1' }, 1, { path: '/schedules' });
  // None of the reasons above applies to this one; it is pending in a batch when `cancel` drops
  // it.
  deliver({});
  // The user signs out.
  delivery.cancel();
  await scheduler.advance(DONE_BATCH_MS);
  expect(shown).toEqual([]);
  // The same path as before, but with the page hidden: an open session counts as in view only
  // while it can be seen.
  const hidden = start();
  hidden.deliver({ kind: 'approval' }, 1, { path: '/sessions/s1' });
  expect(hidden.shown).toHaveLength(1);
});

it('tells of one request once, though the service does so twice', () => {
  const { shown, deliver } = start();
  const request = { ref: 'session:s1', title: 'Log in', summary: 'Shop' };
  for (const [n, kind] of ['approval', 'takeover_required', 'approval'].entries()) {
    deliver({ ...request, kind }, n);
  }
  // The takeover with the same ref, title and summary is the approval's twin and is dropped. The
  // approval after it counts as a new request, so n000 and n002 remain.
  expect(shown.map(({ tag }) => tag)).toEqual(['n000', 'n002']);
});

it('gives the host only what it takes, and leads somewhere in any case', () => {
  const { shown, deliver } = start();
  deliver({ kind: 'sync_conflict', ref: 'sync_conflict:1', title: '茶'.repeat(300) });
  // The cup takes two UTF-16 units, which makes the text 2001 long. A cut at 2000 would leave half
  // a character, so the expected body ends at 1999.
  deliver({ kind: 'approval', summary: `${'x'.repeat(1999)}🍵` });
  expect(shown[0]).toMatchObject({ title: '茶'.repeat(256), route: '/settings/inbox' });
  expect(shown[1]?.body).toBe('x'.repeat(1999));
});

it('shows each end of a chat on its own in a browser', async () => {
  const { shown, scheduler, deliver } = start({ isClient: false });
  for (const n of [1, 2]) {
    deliver({ ref: 'session:s1' }, n);
    await scheduler.advance(DONE_BATCH_MS);
  }
  // Both ends belong to s1 but have their own tags. Browsers replace a notification by a later one
  // with the same tag, so a shared tag would leave just one.
  expect(shown.map(({ tag }) => tag)).toEqual(['n001', 'n002']);
});

it('drops what the host refuses', async () => {
  const platform = fakePlatform();
  platform.caps = { ...platform.caps, isClient: true };
  platform.notify.show = vi.fn(() => Promise.reject(new Error('No')));
  const scheduler = createFakeScheduler();
  const { deliver } = createNotificationDelivery({
    ...{ platform, scheduler, isVisible: () => false, goTo: () => {} },
  });
  const notification = fakeNotification(1, { kind: 'question' });
  deliver({ notification, preferences: allOn, path: '/' });
  // Gives the rejection time to surface; if it weren't caught, Vitest would report an unhandled
  // error.
  await scheduler.advance(0);
  expect(platform.notify.show).toHaveBeenCalledOnce();
});
