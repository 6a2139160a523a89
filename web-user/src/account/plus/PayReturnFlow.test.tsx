import type { BillingOrder, SubscriptionDetail } from '@qd/contracts/billing.ts';
import { act, render, screen } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { setLanguage } from '#kit/text/language.ts';
import { readPlusReturn, writePlusReturn, type ReturnTo } from './activation/index.ts';
import { PayReturnFlow } from './PayReturnFlow.tsx';

beforeEach(() => setLanguage('en'));
afterEach(() => {
  sessionStorage.clear();
  setLanguage('zh');
});

interface Scene {
  detail?: SubscriptionDetail;
  order?: Partial<BillingOrder>;
  before?: ReturnTo;
}

/** The browser is back from the payment page. */
async function comeBack({ detail = { plus: { state: 'none' } }, order, before }: Scene) {
  writePlusReturn(before, Date.now());
  const answers: Record<string, unknown> = {
    'billing.GetSubscription': detail,
    'billing.ListOrders': { orders: [{ order_no: 'T1', ...order }] },
  };
  const call = async (operation: string) => answers[operation] ?? {};
  const clear = vi.fn<() => void>();
  const place: { now?: unknown } = {};
  function Place() {
    const { pathname, search, state } = useLocation();
    place.now = { route: pathname + search, state };
    return null;
  }
  render(
    <MemoryRouter initialEntries={['/computer']}>
      <SettingsEnvProvider value={{ call } as unknown as SettingsEnv}>
        <PayReturnFlow
          payReturn={{ orderNo: 'T1', canceled: false }}
          clearPayReturn={clear}
          subscription={{ data: detail, reload: async () => undefined }}
        />
      </SettingsEnvProvider>
      <Place />
    </MemoryRouter>,
  );
  await act(async () => undefined);
  return { clear, place };
}

const press = (name: string) =>
  act(async () => screen.getAllByRole('button', { name })[0]!.click());
const intent = { kind: 'github.import' as const, repos: ['lin/tea'] };

it('goes on after the payment with what the user was doing before', async () => {
  const before = { route: '/projects?all', action: 'project' as const, intent };
  const { clear, place } = await comeBack({ detail: { plus: { state: 'active' } }, before });
  await press('Continue your import');
  expect(place.now).toEqual({
    route: '/projects?all',
    state: { plusResume: 'project', plusIntent: intent },
  });
  expect([clear.mock.calls.length, readPlusReturn(Date.now())]).toEqual([1, null]);
});

it('begins a new chat when nothing waited', async () => {
  const before = { route: '/computer?a' };
  const { place } = await comeBack({ detail: { plus: { state: 'active' } }, before });
  screen.getByRole('button', { name: 'View cloud server' });
  await press('Start now');
  expect(place.now).toEqual({ route: '/', state: null });
});

it('forgets what waited for a payment that never came', async () => {
  const before = { route: '/projects', action: 'project' as const, intent };
  const { place } = await comeBack({ order: { status: 'closed' }, before });
  screen.getByRole('heading', { name: 'Payment didn’t go through' });
  expect(readPlusReturn(Date.now())).toBeNull();
  await press('Close');
  expect(place.now).toEqual({ route: '/projects', state: null });
});
