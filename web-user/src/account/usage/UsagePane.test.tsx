import type { QueryUsageRequest, UsageBucket } from '@qd/contracts/usage.ts';
import { toApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SettingsStage } from '#testing/SettingsStage.tsx';
import { addDays, dayKey } from './usageDays.ts';
import { UsagePane } from './UsagePane.tsx';

const today = () => dayKey(new Date());
const buckets: Record<QueryUsageRequest['group_by'], () => UsageBucket[]> = {
  day: () => [
    { key: today(), input_tokens: 1_500, output_tokens: 500, cost_usd: 2, uncosted_requests: 1 },
  ],
  model: () => [
    { key: 'm1', credential_class: 'subscription', provider: 'new-one', input_tokens: 9 },
    { key: 'm1', credential_class: 'platform', input_tokens: 8, cost_usd: 1 },
    { key: 'm2', credential_class: 'byok', input_tokens: 7, cost_usd: 5 },
  ],
  session: () => [
    { key: 's1', title: 'Tea shop', input_tokens: 3 },
    { key: '', input_tokens: 2, cost_usd: 0 },
  ],
  credential_source: () => [{ key: 'subscription', provider: 'new-one', input_tokens: 9 }],
};

async function openPane(
  answer = ({ group_by }: QueryUsageRequest): unknown => ({
    buckets: buckets[group_by](),
  }),
) {
  const fake = startFakeSessionApp({
    answers: { 'usage.Query': (body) => answer(body as unknown as QueryUsageRequest) },
  });
  render(
    <SettingsStage app={fake.app}>
      <UsagePane />
    </SettingsStage>,
  );
  await act(async () => {});
  return fake;
}

const press = (role: 'button' | 'radio' | 'option', name: string | RegExp) =>
  act(async () => screen.getByRole(role, { name }).click());
const total = () => document.querySelector('.us-n')?.textContent;
const rowsOf = (table: string) =>
  within(screen.getByRole('region', { name: table }))
    .getAllByRole('row')
    .slice(1)
    .map((row) => [...row.children].map(({ textContent }) => textContent).join(': '));

beforeEach(() => void initI18n({ initial: 'en' }));

it('shows what was used and on whose account, then what that cost, without asking again', async () => {
  const { bodiesOf } = await openPane();
  expect(rowsOf('By model')).toEqual(['m1 · new-one: 9', 'm1 · Tolvenar: 8', 'm2: 7']);
  expect(rowsOf('By source')).toEqual(['new-one: 9']);
  expect(rowsOf('By chat')).toEqual(['Tea shop: 3', 'System assistant: 2']);
  expect(rowsOf('Daily usage')).toHaveLength(7);
  expect(total()).toBe('2K');

  await press('radio', 'Spend');
  expect(rowsOf('By model')).toEqual([
    'm2: $5.00',
    'm1 · Tolvenar: $1.00',
    'm1 · new-one: Plan limits',
  ]);
  expect(rowsOf('By chat')).toEqual(['System assistant: $0.00', 'Tea shop: —']);
  expect(rowsOf('Daily usage')[0]).toMatch(/: \$2\.00 partial$/);

  const asked = bodiesOf('usage.Query');
  expect(asked).toHaveLength(4);
  expect(asked[0]).toMatchObject({ sources: 'session,schedule,side_chat,assistant,compact' });
  expect(asked.filter((body) => 'split_credential' in body)).toHaveLength(1);
});

it('reads one bar after the other by keyboard, and keeps the place when the range changes', async () => {
  await openPane();
  const chart = screen.getByRole('group', { name: /^Usage trend/ });
  const stop = () => chart.querySelector<HTMLElement>('[tabindex="0"]')!;
  const readout = () => document.querySelector('.us-ro')?.textContent;
  const move = (key: string) =>
    act(async () => void fireEvent.keyDown(document.activeElement!, { key }));

  await act(async () => stop().focus());
  expect(readout()).toMatch(/ · 2,000 tokens$/);
  await move('ArrowRight');
  await move('ArrowLeft');
  expect(document.activeElement).toBe(stop());
  const place = stop().getAttribute('aria-label');
  expect(readout()).toBe(place);
  expect(chart.children[5]).toBe(stop());

  await press('button', /^Filter by period/);
  await press('option', 'Last 30 days');
  expect([chart.children.length, stop().getAttribute('aria-label')]).toEqual([30, place]);
});

it('never passes the figures of one range for those of another that failed', async () => {
  let isDown = false;
  const oldest = dayKey(addDays(new Date(), -6));
  await openPane(({ group_by, from }) => {
    if (isDown && group_by === 'day' && !from.startsWith(oldest)) {
      throw toApiError(400, { code: 'INVALID_ARGUMENT', message: 'Down' });
    }
    return { buckets: buckets[group_by]() };
  });
  isDown = true;
  await press('button', /^Filter by period/);
  await press('option', 'Last 14 days');
  expect(total()).toBe('—');
  expect(rowsOf('Daily usage')).toEqual(['Couldn’t load: DownRetry']);
  expect(rowsOf('By source')).toEqual(['new-one: 9']);

  isDown = false;
  await press('button', 'Retry');
  expect(total()).toBe('2K');
  expect(rowsOf('Daily usage')).toHaveLength(14);
});
