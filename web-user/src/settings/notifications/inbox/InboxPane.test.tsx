/*
 * Renders the inbox pane beside the account menu and a readout of the current path, all over a
 * fake session app, and works them by their accessible names. openPane sets the stage and waits
 * for the first answers; a test then presses buttons and checks rows, path, focus and badge.
 * Queries such as getByText throw when they find nothing, so a bare call to one is itself a check.
 */
import type { Notification } from '@qd/contracts/notification.ts';
import { toApiError } from '@qd/core/api/errors.ts';
import { act, render, screen, within } from '@testing-library/react';
import { useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { AccountMenu } from '#settings/account-menu/index.ts';
import { fakeNotification, fakeNotifications } from '#testing/fakeNotifications.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { InboxPane } from './InboxPane.tsx';
import { InboxProvider } from './InboxProvider.tsx';

function Path() {
  return <output aria-label="Path">{useLocation().pathname}</output>;
}

/**
 * A test's `answers` are spread last, so they replace the usual answer of the same operation and
 * leave the others working. The spy on setBadge is in place before the render, so it sees the
 * first number too.
 */
async function openPane(kept: Notification[], answers: FakeSessionAppOptions['answers'] = {}) {
  const { app } = startFakeSessionApp({ answers: { ...fakeNotifications(kept), ...answers } });
  const setBadge = vi.spyOn(app.platform.notify, 'setBadge');
  render(
    <SettingsStage app={app}>
      <InboxProvider deliver={() => {}}>
        <AccountMenu />
        <InboxPane />
        <Path />
      </InboxProvider>
    </SettingsStage>,
  );
  // An empty async act lets the first list settle, so that rows can be queried as soon as openPane
  // returns.
  await act(async () => {});
  return { setBadge };
}

/**
 * The click runs inside an async act, so that what it sets off has been rendered before the next
 * expectation. A string must match the whole name, a pattern just a part.
 */
const press = (name: string | RegExp) =>
  act(async () => screen.getByRole('button', { name }).click());
const path = () => screen.getByLabelText('Path').textContent;
const rows = () => within(screen.getByRole('list')).getAllByRole('listitem');

beforeEach(() => void initI18n({ initial: 'en' }));

it('opens a chat unless it is gone for certain', async () => {
  const titles = ['Deleted', 'Unknown', 'Offline'];
  // The numbers run down, 3, 2, 1, so Deleted belongs to chat s3, Unknown to s2 and Offline to s1.
  const kept = titles.map((title, n) => fakeNotification(3 - n, { title }));
  await openPane(kept, {
    'session.GetSession': ({ session_id }) => {
      if (session_id === 's3') return { state: 'deleted' };
      // A 404 proves the chat gone as much as the deleted state does. A 503 says nothing about the
      // chat, so that one must still open.
      throw session_id === 's2' ? toApiError(404, { code: 'NOT_FOUND' }) : toApiError(503, {});
    },
  });
  for (const title of ['Deleted', 'Unknown']) {
    await press(`Unread: ${title}`);
    expect(path()).toBe('/');
  }
  expect(screen.getAllByText('This chat was deleted')).toHaveLength(2);
  await press('Unread: Offline');
  expect(path()).toBe('/sessions/s1');
});

it('keeps the numbers of all places and the focus while the user reads', async () => {
  const conflict = { kind: 'sync_conflict', ref: 'sync_conflict:1' };
  const { setBadge } = await openPane([fakeNotification(2), fakeNotification(1, conflict)]);
  expect(rows().map((row) => row.textContent)).toEqual([
    expect.stringContaining('Task completed'),
    expect.stringContaining('Resolve in the desktop app'),
  ]);
  // The row of the conflict has no title button, so the pattern finds just its mark-as-read
  // button; with two matches this query would throw.
  expect(screen.queryByRole('button', { name: /Sync conflict$/ })?.title).toBe('');
  await press(/2 unread notifications$/);
  screen.getByRole('menuitem', { name: 'Notifications 2 unread' });

  // A click from script doesn't move the focus, so the button is given it first, as a real press
  // would do.
  screen.getByRole('button', { name: 'Mark as read: Task completed' }).focus();
  await press('Mark as read: Task completed');
  expect(document.activeElement?.ariaLabel).toBe('Mark as read: Sync conflict');
  screen.getByRole('button', { name: /, 1 unread notification$/ });
  expect(setBadge.mock.lastCall).toEqual([1]);

  await press('Mark all read');
  screen.getByText('All marked as read');
  await act(async () => screen.getByRole('radio', { name: 'Unread' }).click());
  screen.getByText('No unread notifications');
  expect(setBadge.mock.lastCall).toEqual([0]);
});

it('offers to try again in place of a list that didn’t come', async () => {
  let isDown = true;
  const kept = [fakeNotification(1)];
  // Taken out beforehand, since the override below replaces this very operation and still needs
  // its usual answer for the retry.
  const list = fakeNotifications(kept)['notify.ListNotifications'];
  await openPane(kept, {
    'notify.ListNotifications': (request) => {
      if (isDown) throw toApiError(503, {});
      return list(request);
    },
  });
  screen.getByText('Couldn’t load notifications');
  isDown = false;
  await press('Retry');
  expect(rows()).toHaveLength(1);
});
