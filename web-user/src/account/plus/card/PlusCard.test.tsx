import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { toApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { setLanguage } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { PlusCard } from './PlusCard.tsx';
import { usePlusManage } from './usePlusManage.ts';

beforeEach(() => setLanguage('en'));
afterEach(() => {
  setLanguage('zh');
  vi.useRealTimers();
});

const paidOnline = { subscription_id: 's1', payment_channel: 'stripe' };
const grace_until = '2027-01-25T12:00:00Z';
const current_period_end = '2027-01-18T12:00:00Z';

async function show(
  detail: SubscriptionDetail,
  answer: (operation: string) => unknown = () => ({}),
) {
  const call = vi.fn(async (operation: string, _params: object) => answer(operation));
  const openExternal = vi.fn<(url: string) => void>();
  const reload = vi.fn(async () => undefined);
  render(
    <SettingsEnvProvider value={{ call, openExternal } as unknown as SettingsEnv}>
      <ToastProvider>
        <PlusCard detail={detail} reload={reload} plans={undefined} />
        <Manage detail={detail} reload={reload} />
      </ToastProvider>
    </SettingsEnvProvider>,
  );
  await act(async () => undefined);
  return { call, openExternal, reload };
}

/** As the page of the cloud server has it. */
function Manage({ detail, reload }: { detail: SubscriptionDetail; reload: () => Promise<void> }) {
  const { cancel, confirmNode } = usePlusManage(detail, reload);
  return (
    <>
      <button type="button" onClick={cancel}>
        Cancel it
      </button>
      {confirmNode}
    </>
  );
}

const press = (name: string) => act(async () => screen.getByRole('button', { name }).click());

it.each<{ detail: SubscriptionDetail; says: string; button?: boolean }>([
  {
    detail: { plus: { state: 'active', current_period_end }, subscription: paidOnline },
    says: 'renews Jan 18',
  },
  { detail: { plus: { state: 'active', current_period_end } }, says: 'ends Jan 18' },
  {
    detail: { plus: { state: 'past_due', grace_until }, subscription: paidOnline },
    says: 'Your renewal payment failed. Update your payment method by Jan 25, or your cloud server will stop.',
    button: true,
  },
  {
    detail: { plus: { state: 'past_due' }, subscription: paidOnline },
    says: 'Your renewal payment failed. Update your payment method soon, or your cloud server will stop.',
    button: true,
  },
  {
    detail: { plus: { state: 'past_due' } },
    says: 'Your renewal payment failed. Please contact support.',
  },
])('says "$says"', async ({ detail, says, button = false }) => {
  await show(detail);
  screen.getByText(says);
  expect(screen.queryByRole('button', { name: 'Update payment method' }) !== null).toBe(button);
});

it('opens no unsafe address for payments, and says so', async () => {
  const detail = { plus: { state: 'past_due' }, subscription: paidOnline };
  const { openExternal } = await show(detail, () => ({ url: 'javascript:alert(1)' }));
  await press('Update payment method');
  screen.getByText('Billing management isn’t available right now. Try again later.');
  expect(openExternal).not.toHaveBeenCalled();
});

it('reads the plan again once the user is back from paying', async () => {
  const detail = { plus: { state: 'past_due' }, subscription: paidOnline };
  const { openExternal, reload } = await show(detail, () => ({ url: 'https://pay.example/' }));
  await press('Update payment method');
  expect([openExternal.mock.calls, reload.mock.calls.length]).toEqual([
    [['https://pay.example/']],
    0,
  ]);
  act(() => void window.dispatchEvent(new Event('focus')));
  expect(reload).toHaveBeenCalledTimes(1);
});

it('keeps asking when the renewal could not be cancelled', async () => {
  const detail = { plus: { state: 'active', current_period_end }, subscription: paidOnline };
  let isDown = true;
  const { call, reload } = await show(detail, (operation) => {
    if (operation !== 'billing.CancelAtPeriodEnd' || !isDown) return {};
    const details = { reason: 'not_stripe_subscription' };
    throw toApiError(409, { code: 'CONFLICT', message: '', details });
  });
  await press('Cancel it');
  await press('Cancel renewal');
  screen.getByText('This subscription wasn’t paid online, so it can’t be managed here.');
  isDown = false;
  await press('Cancel renewal');
  expect(call.mock.lastCall).toEqual(['billing.CancelAtPeriodEnd', { subscription_id: 's1' }]);
  expect(reload).toHaveBeenCalledTimes(1);
  screen.getByText('Renewal cancelled — ends Jan 18');
});
