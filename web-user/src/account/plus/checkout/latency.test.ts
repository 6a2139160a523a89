import type { Geo } from '@qd/contracts/workspace.ts';
import { expect, it, vi } from 'vitest';
import { measureLatency, probeLatencyCached } from './latency.ts';
import { nextRegionByKey } from './RegionChoice.tsx';

it('measures the middle of three answers, after one that opens the connection', async () => {
  const times = [900, 30, 250, 40];
  let nowMs = 0;
  const request = vi.fn(async () => {
    nowMs += times.shift() ?? 0;
    return new Response('ok');
  });
  expect(await measureLatency('https://a.example', request, () => nowMs)).toBe(40);
  expect(request).toHaveBeenCalledTimes(4);
});

it('has no number for a region that fails or is late once', async () => {
  let nowMs = 0;
  const late = async () => {
    nowMs += 3_001;
    return new Response('ok');
  };
  expect(await measureLatency('https://a.example', late, () => nowMs)).toBeNull();
  const broken = async () => new Response(null, { status: 503 });
  expect(await measureLatency('https://a.example', broken)).toBeNull();
});

it('asks an address once a minute, failures included', async () => {
  let nowMs = 0;
  const probe = vi.fn(async (): Promise<number | null> => null);
  const ask = () => probeLatencyCached('https://cached.example', probe, () => nowMs);
  expect(await Promise.all([ask(), ask()])).toEqual([null, null]);
  nowMs = 59_999;
  await ask();
  expect(probe).toHaveBeenCalledTimes(1);
  nowMs = 60_000;
  probe.mockResolvedValueOnce(12);
  expect(await ask()).toBe(12);
});

it.each([
  ['b', 'ArrowRight', 'd'],
  ['d', 'ArrowDown', 'a'],
  ['a', 'ArrowLeft', 'd'],
  ['c', 'ArrowUp', 'a'],
  ['b', 'End', 'd'],
  ['b', 'Enter', undefined],
])('leads from %s with %s to %s, past what is sold out', (from, key, to) => {
  const geos: Geo[] = ['a', 'b', 'c', 'd'].map((geo_id) => ({ geo_id, available: geo_id !== 'c' }));
  expect(nextRegionByKey(geos, from, key)).toBe(to);
  expect(nextRegionByKey([{ geo_id: 'c', available: false }], '', key)).toBeUndefined();
});
