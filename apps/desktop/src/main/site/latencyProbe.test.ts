/*
 * Checks the latency probe on a clock that moves only when a test or the fake fetch moves it. Each
 * fake measurement adds its length to that clock, so results and waiting times are exact. The
 * tests cover the measuring, the check of addresses, the age of the list of regions and the limit
 * on simultaneous probes.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { createLatencyProbe, type LatencyProbe } from './latencyProbe.ts';

const near = 'https://near.test/probe';
let nowMs: number;
/** What the measurements take, in milliseconds, or how they are answered. */
let answers: (number | Response)[];
/**
 * What the service lists, or the error with which the listing fails.
 */
let offered: string[] | Error;
let probe: LatencyProbe;

const listGeos = vi.fn(async () => {
  if (offered instanceof Error) throw offered;
  return { geos: offered.map((probe_url) => ({ probe_url })) };
});

beforeEach(() => {
  nowMs = 0;
  answers = [];
  offered = [near, 'http://plain.test/', 'http://127.0.0.1:4100/probe'];
  probe = createLatencyProbe({
    listGeos,
    serviceOrigin: 'http://127.0.0.1:4100',
    fetch: async () => {
      // With no answer queued, a measurement takes 1 ms.
      const answer = answers.shift() ?? 1;
      if (typeof answer !== 'number') return answer;
      nowMs += answer;
      return new Response('x');
    },
    now: () => nowMs,
  });
});

it('gives the middle of three measurements, without the one that connects', async () => {
  // The 120 is dropped as the connecting one. Of 40, 45.4 and 50 the middle is 45.4, rounded to
  // 45.
  answers = [120, 40, 45.4, 50];
  expect(await probe(near)).toBe(45);
});

it.each([[new Response(null, { status: 302 })], [3001]])(
  'gives nothing when a measurement comes to %s',
  async (answer) => {
    // The third of four rounds fails, by a redirect or by 3 001 ms against the limit of 3 000, and
    // one failed round voids the probe.
    answers = [1, 1, answer];
    expect(await probe(near)).toBeNull();
  },
);

// Plain http passes here because the origin equals serviceOrigin.
it('measures the way to a service on this machine', async () => {
  answers = [120, 40, 45, 50];
  expect(await probe('http://127.0.0.1:4100/probe')).toBe(45);
});

it.each([
  'http://plain.test/',
  'https://user@near.test/',
  '',
  `https://near.test/${'x'.repeat(512)}`,
])('refuses the address "%s"', async (url) => {
  await expect(probe(url)).rejects.toThrow(/^INVALID_ARGUMENT: probe url$/);
});

it('asks only what the service offers, by a list no older than a minute', async () => {
  const far = 'https://far.test/';
  const refusal = 'INVALID_ARGUMENT: probe url not offered by the kelvane';
  await expect(probe(far)).rejects.toThrow(refusal);
  // The list is 4 999 ms old, 1 ms too young to be fetched again for an address it lacks.
  nowMs = 4999;
  await expect(probe(far)).rejects.toThrow(refusal);
  expect(listGeos).toHaveBeenCalledTimes(1);

  offered = [near, far];
  nowMs = 5000;
  // Both calls find the list old enough and share one fetch, hence two listings in all.
  expect(await Promise.all([probe(far), probe(far)])).not.toContain(null);
  expect(listGeos).toHaveBeenCalledTimes(2);
  offered = [far];
  // The list dates from 5 000, so at 65 010 it is over a minute old and near has to be looked up
  // again.
  nowMs = 65_010;
  await expect(probe(near)).rejects.toThrow(refusal);
});

it('waits longer after each failure to fetch the list', async () => {
  offered = new Error('offline');
  // The last wait repeats, since the steps end at 60 000.
  for (const [index, waitMs] of [5000, 10_000, 30_000, 60_000, 60_000].entries()) {
    expect(await probe(near)).toBeNull();
    nowMs += waitMs - 1;
    // 1 ms before the wait is over, the probe answers null without another listing.
    expect(await probe(near)).toBeNull();
    expect(listGeos).toHaveBeenCalledTimes(index + 1);
    nowMs += 1;
  }
  offered = [near];
  expect(await probe(near)).toBe(1);
});

it('measures sixteen at a time', async () => {
  // Loads the list, so that the seventeen calls below find it ready and compete for the sixteen
  // places.
  await probe(near);
  const results = await Promise.all(Array.from({ length: 17 }, () => probe(near)));
  expect(results.filter((result) => result === null)).toHaveLength(1);
});
