/*
 * Checks which name a region gets, and how long one answer of the region list is shared. The cache
 * lives in the module, so the calls in the second test build on each other in order.
 */
import type { ListGeosResponse } from '@qd/contracts/workspace.ts';
import { describe, expect, it, vi } from 'vitest';
import { cachedListGeos } from './geoList.ts';
import { regionName } from './regionName.ts';

describe('regionName', () => {
  // Ashburn has no Chinese characters, so zh prefers the built-in name.
  it.each([
    { id: 'us-west-1', service: '硅谷', zh: '硅谷', en: 'US West · Silicon Valley' },
    { id: 'us-east-1', service: 'Ashburn', zh: '美国东部 · 弗吉尼亚', en: 'Ashburn' },
    { id: 'sg', service: '新加坡', zh: '新加坡', en: '新加坡' },
    { id: 'sg', service: ' ', zh: 'sg', en: 'sg' },
    { id: 'constructor', service: undefined, zh: 'constructor', en: 'constructor' },
  ])('calls $id with the service’s name “$service”: $zh, $en', ({ id, service, zh, en }) => {
    expect([regionName(id, 'zh', service), regionName(id, 'en', service)]).toEqual([zh, en]);
  });
});

it('asks for the regions once in five minutes, and at once again after a failure', async () => {
  vi.useFakeTimers();
  const list: ListGeosResponse = { geos: [] };
  const load = vi.fn(async () => list);
  load.mockRejectedValueOnce(new Error('down'));

  // Both calls share one failed load, whose null leaves the cache before this await ends.
  expect(await Promise.all([cachedListGeos(load), cachedListGeos(load)])).toEqual([null, null]);
  expect(load).toHaveBeenCalledTimes(1);
  expect(await cachedListGeos(load)).toBe(list);
  vi.advanceTimersByTime(5 * 60_000 - 1);
  expect(await cachedListGeos(load)).toBe(list);
  expect(load).toHaveBeenCalledTimes(2);
  // At 299,999 ms the list still counts; at exactly 300,000 it is too old.
  vi.advanceTimersByTime(1);
  await cachedListGeos(load);
  expect(load).toHaveBeenCalledTimes(3);
});
