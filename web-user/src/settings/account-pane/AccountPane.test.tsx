/*
 * Runs the whole account pane against a fake app whose answers each test chooses, and checks what
 * the user sees and which requests go out. `openAccount` renders the pane and lets the first
 * answers arrive; the small helpers after it press, type and read by visible label. Most of the
 * cases deal with telling loading, failure and a true absence apart, since the pane must not
 * report "None" when it doesn't know.
 */
import { toApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { SettingsHost } from '#app/settings-bridge/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { AccountPane } from './AccountPane.tsx';

const me = {
  user: { user_id: 'u1', display_name: 'Lin', email: 'lin@example.com', login_methods: ['google'] },
  workspace: { workspace_id: 'w1' },
};

/**
 * `answers` replaces replies by method name, and `host` overrides what the settings get from the
 * app around them. The returned `show` renders the same pane again with other user data, as if the
 * workspace had been reloaded.
 */
async function openAccount(
  answers: FakeSessionAppOptions['answers'],
  host: Partial<SettingsHost> = {},
) {
  const fake = startFakeSessionApp({ answers });
  const stage = (now: typeof me) => (
    <SettingsStage app={fake.app} me={now} {...host}>
      <AccountPane />
    </SettingsStage>
  );
  const { rerender } = render(stage(me));
  // An empty async `act` lets the pending answers settle and their state updates reach the screen
  // before a test looks at it.
  await act(async () => {});
  return { ...fake, show: (now: typeof me) => rerender(stage(now)) };
}

const press = (name: string) => act(async () => screen.getByRole('button', { name }).click());
const type = (label: RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const isOff = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled;
/**
 * Returns a function that throws, ready to be used as an answer. Code that picks its answer at the
 * time of the call has to call the result itself.
 */
const refuse = (code: string, reason?: string) => () => {
  throw toApiError(400, { code, message: 'Down', details: { reason } });
};

beforeEach(() => void initI18n({ initial: 'en' }));

it('says who the user is while nothing answers', async () => {
  // Neither resolves nor rejects, so the billing parts stay in their loading state for the whole
  // test.
  const never = () => new Promise<never>(() => {});
  await openAccount({
    ...{ 'billing.GetSubscription': never, 'billing.ListPlans': never },
    'billing.ListOrders': never,
  });
  screen.getByText('lin@example.com');
  screen.getByText('Google');
  expect(screen.queryByText('None')).toBeNull();
});

it('takes no failure for a missing plan', async () => {
  // Read anew at each request, so the retry below gets a different answer from the first load.
  let isDown = true;
  await openAccount({
    'billing.GetSubscription': () =>
      isDown ? refuse('INTERNAL')() : { plus: { state: 'active', runnable: true } },
  });
  screen.getByText('Couldn’t load');
  expect(screen.queryByText('None')).toBeNull();
  expect(screen.queryByRole('button', { name: 'Choose a plan' })).toBeNull();

  // Once the plan is known, its card takes the place of the balance and server cards, which is why
  // "Cloud server" must be gone.
  isDown = false;
  await press('Retry');
  screen.getByText('Plus');
  expect(screen.queryByText('Cloud server')).toBeNull();
});

it('asks once for plan, offers and orders', async () => {
  // The price is in cents: 2000 is shown as $20.00 a month.
  const plan = { plan_id: 'old', os_family: 'linux', price_cents: 2000, gift_quota_usd: 10 };
  const { bodiesOf } = await openAccount({
    'billing.GetSubscription': () => ({ plan, subscription: { status: 'active', geo: 'jp' } }),
    'billing.ListPlans': () => ({ plans: [plan] }),
  });
  const counts = ['GetSubscription', 'ListPlans', 'ListOrders'].map(
    (name) => bodiesOf(`billing.${name}`).length,
  );
  // Several parts of the pane need the plan and the offers. They must share one request for each
  // instead of asking again.
  expect(counts).toEqual([1, 1, 1]);
  screen.getByText('$20.00/mo');
});

it('shows a new name here and in the other places', async () => {
  const user = { ...me.user, display_name: 'Lin Mei' };
  // `show` is declared on the next line, which works because this function isn't called until a
  // new name has been saved.
  const reloadWorkspace = async (): Promise<void> => show({ ...me, user });
  const { bodiesOf, show } = await openAccount({}, { reloadWorkspace });
  await press('Edit');
  // Another window gives one first.
  show({ ...me, user: { ...me.user, display_name: 'Mei' } });
  // The open field takes over the name that came from outside, and as nothing differs from it,
  // there is nothing to save.
  expect(screen.getByLabelText<HTMLInputElement>(/Name/).value).toBe('Mei');
  expect(isOff('Save')).toBe(true);
  // The spaces around the name must not reach the request checked below.
  type(/Name/, ' Lin Mei ');
  await press('Save');
  screen.getByText('Lin Mei');
  expect(bodiesOf('account.UpdateProfile')).toEqual([{ display_name: 'Lin Mei' }]);
});

it('deletes once, whatever becomes of the sign-out', async () => {
  // Fails the first time and succeeds afterwards, so the deletion goes through while the sign-out
  // that follows it doesn't.
  const signOut = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error('Offline'));
  const { bodiesOf } = await openAccount({}, { signOut });
  await press('Delete workspace data…');
  // The capital letter makes it a different address, so the button stays off. Spaces around the
  // right address are accepted further down.
  type(/to confirm/, 'Lin@example.com');
  expect(isOff('Delete workspace data')).toBe(true);
  type(/to confirm/, ' lin@example.com ');
  await press('Delete workspace data');
  screen.getByText('Offline');
  await press('Cancel');

  // After the deletion the reopened dialog offers just the sign-out. That gives two sign-out calls
  // but a single deletion request, whose confirmation phrase stays Chinese although the interface
  // is in English.
  await press('Delete workspace data…');
  await press('Sign out');
  expect(signOut).toHaveBeenCalledTimes(2);
  expect(bodiesOf('account.DeleteKelvaneData')).toEqual([
    { user_id: 'u1', confirm: '删除我的工作台数据' },
  ]);
});

it.each([
  {
    what: 'an old figure with its time',
    // The figure is marked stale, so the note must carry its date; the pattern leaves the time of
    // day open.
    answer: () => ({ balance_usd: 12.5, stale: true, updated_at: '2020-05-01T04:00:00Z' }),
    says: /^Platform models are billed by usage · May be out of date \(May 1, 2020, .+\) · Top-ups/,
  },
  { what: 'no figure without one', answer: refuse('NOT_FOUND'), says: /^Platform models/ },
  { what: 'a failure as such', answer: refuse('INTERNAL'), says: /^Couldn’t load your balance/ },
])('shows $what', async ({ answer, says }) => {
  await openAccount({ 'account.GetBalance': answer });
  screen.getByText(says);
});

it('hides a balance that can’t be used', async () => {
  // This refusal removes the balance card altogether, unlike other failures, while the server card
  // beside it still says "None".
  await openAccount({ 'account.GetBalance': refuse('FORBIDDEN', 'tolvenar_source_disabled') });
  expect(screen.queryByText('Tolvenar balance')).toBeNull();
  screen.getByText('None');
});
