import type { ListOrdersResponse } from '@qd/contracts/billing.ts';
import { toApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { BillingHistory } from './BillingHistory.tsx';

type Query = { from?: string; to?: string; cursor?: string };

async function openHistory(answer: (query: Query) => ListOrdersResponse, scrollTo?: string) {
  const fake = startFakeSessionApp({ answers: { 'billing.ListOrders': answer } });
  render(
    <SettingsStage app={fake.app}>
      <h2 id="models">Models</h2>
      <BillingHistory plans={[]} scrollTo={scrollTo} />
    </SettingsStage>,
  );
  await act(async () => {});
  return fake;
}

const orders = (...numbers: string[]) =>
  numbers.map((order_no) => ({ order_no, created_at: '2026-05-01T00:00:00Z', amount_cents: 100 }));
const choosePeriod = async (name: string) => {
  await act(async () => screen.getByRole('button', { name: /^Filter by period/ }).click());
  await act(async () => screen.getByRole('option', { name }).click());
};
const setDay = (label: string, value: string) =>
  act(async () => void fireEvent.change(screen.getByLabelText(label), { target: { value } }));
const csv = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Download CSV' });

beforeEach(() => void initI18n({ initial: 'en' }));

it('lists every page, and keeps the list while the chosen days make no sense', async () => {
  const { bodiesOf } = await openHistory(({ from, cursor }) => {
    if (from) return { orders: [] };
    return cursor ? { orders: orders('3') } : { orders: orders('1', '2'), next_cursor: 'next' };
  });
  screen.getByText('3 records');
  expect(bodiesOf('billing.ListOrders')).toEqual([{ limit: 100 }, { limit: 100, cursor: 'next' }]);

  await choosePeriod('Custom dates');
  screen.getByText('No billing records in this period');
  await setDay('Start date', '2026-05-01');
  await setDay('End date', '2026-05-01');
  const asked = bodiesOf('billing.ListOrders').length;
  await setDay('End date', '2026-04-30');
  expect(screen.getByRole('alert').textContent).toBe('End date must be on or after start date');
  await setDay('End date', '');
  expect(screen.getByRole('alert').textContent).toBe('Choose a start and end date');
  expect([bodiesOf('billing.ListOrders').length, csv().disabled]).toEqual([asked, true]);
});

it('brings the asked part into view once, not with every new period', async () => {
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView');
  await openHistory(() => ({ orders: orders('1') }), 'models');
  const scrolled = () => scroll.mock.contexts.filter((element) => (element as Element).id);
  expect(scrolled()).toEqual([document.getElementById('models')]);
  await choosePeriod('Last 90 days');
  expect(scrolled()).toHaveLength(1);
});

it('shows no payments of another period when the chosen one fails, and offers no file', async () => {
  let isDown = false;
  await openHistory(({ from }) => {
    if (from && isDown) throw toApiError(400, { code: 'INVALID_ARGUMENT', message: 'Down' });
    return { orders: orders('1') };
  });
  expect(csv().disabled).toBe(false);
  isDown = true;
  await choosePeriod('This month');
  screen.getByText('Down');
  expect(screen.queryByRole('button', { name: 'Cloud server' })).toBeNull();
  expect(csv().disabled).toBe(true);

  isDown = false;
  await act(async () => screen.getByRole('button', { name: 'Retry' }).click());
  expect(csv().disabled).toBe(false);
});
