/*
 * Drives the notification handlers against a fake shell whose notifications can be made to close,
 * fail or be clicked. The signals to notifyAuth and the sessions and routes opened are noted in
 * one list, which most of the tests compare. They cover replacement by tag, clicks, the learning
 * of the permission, and systems whose notification service starts late or does not exist.
 */
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { beforeEach, expect, it } from 'vitest';
import { notifyHandlers } from './notify.ts';

let events: string[];
let shell: ReturnType<typeof createFakeShell>;

beforeEach(() => {
  events = [];
  shell = createFakeShell();
});

const start = (platform?: NodeJS.Platform) =>
  notifyHandlers({
    ...shell,
    notifyAuth: { get: () => 'granted', observe: (signal) => events.push(signal) },
    // Reads the variable at the time of the call, so a test can replace the list halfway and still
    // receive what follows.
    openSession: ({ sessionId }) => events.push(`session ${sessionId}`),
    openRoute: (route) => events.push(`route ${route}`),
    platform,
  });

it('replaces a notification by the next one with its tag', async () => {
  const { 'notify:show': show } = start();
  await show({ title: 'Running', tag: 's1' });
  await show({ title: 'Other', tag: 's2' });
  await show({ title: 'Done', tag: 's1' });
  // "Running" was replaced before these listeners exist. Of the three, the fourth notification may
  // therefore close "Done" alone, while "Other" has a different tag.
  for (const { title, on } of shell.system.shownNotifications) {
    on('close', () => events.push(`close ${title}`));
  }
  await show({ title: 'Failed', tag: 's1' });
  await Promise.resolve();
  expect(events.filter((event) => event.startsWith('close'))).toEqual(['close Done']);
});

it('opens what a clicked notification is about, the session first', async () => {
  const { 'notify:show': show } = start();
  await show({ title: 'Both', sessionId: 's1', route: '/inbox' });
  await show({ title: 'Route', route: '/inbox' });
  await show({ title: 'Neither' });
  // Drops the notes from showing, so that what the clicks open remains.
  events = [];
  for (const notification of shell.system.shownNotifications) notification.emit('click');
  expect(events).toEqual(['session s1', 'route /inbox']);
});

it('learns from what becomes of notifications whether they are allowed', async () => {
  const { 'notify:show': show } = start();
  await show({ title: 'Done' });
  await Promise.resolve();
  shell.system.shownNotifications[0]!.emit('failed', new Error('Not allowed.'));
  expect(events).toEqual(['shown', 'failed']);
});

it('has the user asked although the system’s service for notifications still starts', async () => {
  // Stays open while both requests are made, as during a slow start of the system's service.
  const service = Promise.withResolvers<boolean>();
  shell.system.notifications.supported = service.promise;
  const handlers = start();
  const permission = handlers['notify:getPermission'](undefined);
  const answer = handlers['notify:requestPermission'](undefined);
  service.resolve(true);
  expect(await Promise.all([permission, answer])).toEqual(['granted', 'granted']);
  // Reading the permission leaves no signal. The one here comes from the request to ask the user.
  expect(events).toEqual(['prompted']);
});

it('does nothing on a system without notifications', async () => {
  shell.system.notifications.supported = Promise.resolve(false);
  const handlers = start('linux');
  await handlers['notify:show']({ title: 'Done' });
  expect(await handlers['notify:getPermission'](undefined)).toBe('denied');
  expect(await handlers['notify:requestPermission'](undefined)).toBe('denied');
  await expect(handlers['notify:openSettings'](undefined)).rejects.toThrow(
    '这个系统不支持直接打开通知设置',
  );
  // Neither was a notification created nor a settings address opened.
  expect(shell.calls).toEqual([]);
});
