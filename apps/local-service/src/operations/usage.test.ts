/*
 * Tests the usage query against a service whose clock stands still, so that the days with use are
 * the same on every run. The groupings are compared by their token totals, and bad arguments must
 * be refused.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  // This is 22:30 on 30 March in Berlin, so the current day still lies inside the queried range.
  service = await startLocalService({ now: () => Date.parse('2026-03-30T20:30:00Z') });
  client = await createTestClient(service);
});
afterAll(() => service.close());

/**
 * The two offsets differ because Berlin changes to summer time on 29 March. The range covers seven
 * local days but only 167 hours.
 */
const query = (params: object) =>
  client.call('usage.Query', {
    from: '2026-03-24T00:00:00+01:00',
    to: '2026-03-31T00:00:00+02:00',
    group_by: 'day',
    ...params,
  });

const tokensOf = ({ buckets }: { buckets: { input_tokens: number }[] }) =>
  buckets.reduce((sum, { input_tokens }) => sum + input_tokens, 0);

it('counts the same use, whatever it is grouped by', async () => {
  const days = await query({ tz: 'Europe/Berlin' });
  // The 27th is missing: a day without use gets no bucket. Sorting keeps the test free of the
  // order in which buckets arrive.
  expect(days.buckets.map(({ key }: { key: string }) => key).toSorted()).toEqual([
    ...['2026-03-24', '2026-03-25', '2026-03-26', '2026-03-28', '2026-03-29', '2026-03-30'],
  ]);
  for (const group_by of ['model', 'session', 'credential_source']) {
    expect(tokensOf(await query({ group_by }))).toBe(tokensOf(days));
  }
  // Some use comes from other sources, so naming just two must lower the total.
  const some = await query({ sources: 'assistant,compact' });
  expect(tokensOf(some)).toBeLessThan(tokensOf(days));
});

// Each case replaces one part of the valid base query, so only that part can cause the refusal.
// The first spans 367 days.
it.each([
  { to: '2027-03-26T00:00:00+01:00', why: 'more than a year' },
  { to: 'soon', why: 'no time' },
  { sources: 'session,other', why: 'an unknown source' },
  { tz: 'Mars/Olympus', why: 'an unknown time zone' },
])('refuses $why', async ({ why: _why, ...params }) => {
  await expect(query(params)).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
});
