import { beforeEach, expect, it, vi } from 'vitest';
import { createWebNotify, type WebNotifyOptions } from './notify.ts';

class FakeNotification extends EventTarget {
  static permission: NotificationPermission = 'granted';
  static shown: FakeNotification[] = [];
  /**
   * Resolves to undefined, like browsers that answer through a callback alone. The port must then
   * read `permission` instead.
   */
  static readonly requestPermission = vi.fn(async () => undefined);
  close = vi.fn();
  readonly title: string;

  constructor(title: string) {
    super();
    this.title = title;
    FakeNotification.shown.push(this);
  }
}

function startNotify(fields: Partial<WebNotifyOptions> = {}) {
  const page = { title: 'Tolvenar Cloud', visibilityState: 'hidden' as DocumentVisibilityState };
  const calls = { onOpenSession: vi.fn(), onOpenRoute: vi.fn(), focusWindow: vi.fn() };
  const notify = createWebNotify({
    ...calls,
    document: page,
    Notification: FakeNotification as unknown as typeof Notification,
    ...fields,
  });
  return { notify, page, calls };
}

// Both are static and would otherwise carry over into the next test.
beforeEach(() => {
  FakeNotification.shown = [];
  FakeNotification.permission = 'granted';
});

it('leads from a click to the session, or else to the route', async () => {
  const { notify, calls } = startNotify();
  // Has a session and a route: the session wins, and the route isn't opened as well.
  await notify.show({ title: 'Done', sessionId: 's1', route: '/a' });
  await notify.show({ title: 'Inbox', route: '/settings/inbox' });
  for (const notification of FakeNotification.shown) notification.dispatchEvent(new Event('click'));

  expect(calls.onOpenSession.mock.calls).toEqual([[{ sessionId: 's1' }]]);
  expect(calls.onOpenRoute.mock.calls).toEqual([['/settings/inbox']]);
  expect(calls.focusWindow).toHaveBeenCalledTimes(2);
});

it('stays silent while the user looks at the page, or has not allowed it', async () => {
  const { notify, page } = startNotify();
  page.visibilityState = 'visible';
  await notify.show({ title: 'Done' });
  // Now the page is hidden, so only the missing permission can hold the second one back.
  page.visibilityState = 'hidden';
  FakeNotification.permission = 'default';
  await notify.show({ title: 'Done' });

  expect(FakeNotification.shown).toEqual([]);
  expect(await notify.requestPermission()).toBe('default');
});

it('puts the badge before the title of the moment', () => {
  const { notify, page } = startNotify();
  // At 4 the title is still the one the port wrote, so it goes on from the remembered plain title;
  // otherwise the result would start with '(4) (3)'. 0 gives the plain title back.
  const titles = [3, 4, 0].map((count) => {
    notify.setBadge(count);
    return page.title;
  });
  expect(titles).toEqual(['(3) Tolvenar Cloud', '(4) Tolvenar Cloud', 'Tolvenar Cloud']);

  notify.setBadge(1);
  // The page has set a title of its own, which differs from the last badge title and so becomes
  // the new plain one.
  page.title = 'Login form';
  notify.setBadge(2);
  expect(page.title).toBe('(2) Login form');
});
