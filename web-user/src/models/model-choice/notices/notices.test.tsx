/*
 * Renders both notices in a browser against a fake app and follows them through a session's life.
 * The first test feeds timeline rows to the store and checks when the message about an automatic
 * switch appears and goes. The second walks one paused session through a refused switch, a
 * successful one and a new pause, so its steps build on each other and can't be reordered.
 */
import type { Session } from '@qd/contracts/session.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import type { SourceFallback, TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { AutoFallbackNotice } from './AutoFallbackNotice.tsx';
import { PausedSourceNotice } from './PausedSourceNotice.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

const account = (account_id: string, name: string) => ({
  ...{ account_id, name, provider: 'claude', state: 'active' },
});

/**
 * Two accounts of one provider: `sa_1` is the one that runs out in these tests, which leaves
 * `sa_2` as the one to offer.
 */
const subscriptions = [account('sa_1', 'Home'), account('sa_2', 'Studio')];

/**
 * The setting starts as false because the sheet shows its button for automatic switching just in
 * that case.
 */
function start() {
  return startFakeSessionApp({
    answers: {
      'account.GetModelConfig': () => ({ subscriptions, auto_source_fallback: false }),
      'account.SetAutoSourceFallback': () => ({ subscriptions, auto_source_fallback: true }),
    },
  });
}

it('tells of each automatic switch once, until the user writes', async () => {
  const { app } = start();
  const switched = (key: string, reason: SourceFallback['reason']): TimelineRow => ({
    ...{ key, kind: 'status', turnId: 't1', variant: 'modelSwitch', text: '' },
    modelSwitch: { to: 'a' },
    fallback: {
      reason,
      from: { model: 'a', src: 'user_subscription', gid: 'sa_1' },
      to: { model: 'a', src: 'gateway_issued' },
    },
  });
  // The extra fields tell a message the user wrote from one that was sent to resume the task.
  const written = (key: string, fields = {}): TimelineRow => ({
    ...{ key, kind: 'user', turnId: 't1', text: '' },
    ...fields,
  });
  // Replaces the whole list of rows. `act` lets React finish rendering, so the expectations after
  // it can read the page at once.
  const show = (...rows: TimelineRow[]) => act(() => setSessionRows(app.stores.rows, 's1', rows));
  const notice = () => screen.queryByRole('status')?.textContent;
  const view = (session: Session) => (
    <AppServicesProvider value={app}>
      <AutoFallbackNotice session={session} />
    </AppServicesProvider>
  );
  const { rerender } = render(view(fakeSession()));

  const first = switched('1', 'auto_fallback');
  // The user row after the switch has `autoResume`, so it doesn't count as the user writing and
  // the notice still shows.
  show(first, written('2', { autoResume: true }));
  // Waits because the account's name, Home, comes from the model configuration, which loads
  // asynchronously.
  await waitFor(() => expect(notice()).toBe('Home hit its usage limit. Switched to Plus'));
  await userEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(notice()).toBeUndefined();
  // Closing put away the switch with key 1. The row with key 3 is another switch, so a notice
  // appears again.
  show(first, switched('3', 'auto_fallback_restore'));
  expect(notice()).toBe('Plus’s usage limit has reset. Switched back');
  // The same switch followed by a row without `autoResume`: now the user has written, and the
  // notice goes without being closed.
  show(first, switched('3', 'auto_fallback_restore'), written('4'));
  expect(notice()).toBeUndefined();

  // This message comes from the session's own `source_fallback`, so it appears although the rows
  // still end with the user's message.
  rerender(view(fakeSession({ source_fallback: { exhausted: true, tried: [{}] } })));
  expect(notice()).toBe('All your sources have hit their usage limits');
});

it('lets a paused session go on with another account, and asks again only for a new pause', async () => {
  const { app, bodiesOf } = start();
  // Refuses the first call and accepts the later ones, so the same button can be pressed for both
  // outcomes.
  const onSwitch = vi.fn().mockRejectedValueOnce(new Error('refused')).mockResolvedValue(undefined);
  const openPicker = vi.fn();
  app.bus.handle('account.openPicker', openPicker);
  // Just `last_turn_at` varies between the pauses made here, and it is the part of `pauseKey` that
  // sets them apart.
  const paused = (last_turn_at: string) =>
    fakeSession({
      ...{ state: 'paused', pause_reason: 'quota_exhausted', model: 'opus', last_turn_at },
      ...{ credential_source: 'user_subscription', subscription_provider: 'claude' },
      pause_detail: { subscription_account_id: 'sa_1', window: 'five_hour' },
    });
  const view = (session: Session) => (
    <AppServicesProvider value={app}>
      <PausedSourceNotice session={session} onSwitch={onSwitch} />
    </AppServicesProvider>
  );
  const { rerender } = render(view(paused('1')));
  const press = async (name: string) =>
    userEvent.click(await screen.findByRole('button', { name }));
  /** A press in its first moment may have been meant for what stood there before. */
  const seen = () => new Promise((resolve) => setTimeout(resolve, 700));

  await seen();
  await press('Switch automatically from now on');
  expect(bodiesOf('account.SetAutoSourceFallback')).toEqual([{ enabled: true }]);

  await press('Continue with this account');
  // After the refusal the sheet must still be there, with the reason in its banner, for the second
  // press to work.
  expect((await screen.findByRole('alert')).textContent).toContain('Couldn’t switch accounts');
  await press('Continue with this account');
  // No account was clicked: `sa_1` is the paused one, so `sa_2` is first among the others and
  // preselected.
  expect(onSwitch.mock.lastCall?.[0]).toMatchObject({
    ...{ model: 'opus', subscription_account_id: 'sa_2', resume_paused: true },
  });
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());

  // A changed revision with the same turn time gives the same key, so an update of the session
  // doesn't bring back a notice that was dismissed.
  rerender(view({ ...paused('1'), revision: 9 }));
  expect(screen.queryByRole('dialog')).toBeNull();
  // The new turn time changes the key, and the sheet opens again although the component was never
  // unmounted.
  rerender(view(paused('2')));
  await seen();
  await press('Use another model');
  const { session_id: sessionId } = paused('2');
  expect(openPicker).toHaveBeenCalledWith({ sessionId, reason: 'quota_exhausted' });
});
