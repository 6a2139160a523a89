import type { HarnessCapabilities } from '@qd/contracts/capabilities.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { describe, expect, it, vi } from 'vitest';
import { CAPABILITY_MAX_AGE_MS, createCapabilityCache } from './capabilityCache.ts';
import { harnessCapabilities, NO_CAPABILITIES } from './harnessCapabilities.ts';

function openCache() {
  const scheduler = createFakeScheduler();
  let capabilities: HarnessCapabilities = { supports_images: true };
  const call = vi.fn(async () => ({ items: [{ harness: 'codex', capabilities }] }));
  const cache = createCapabilityCache(call as ApiClient['call'], 'w1', scheduler);
  return {
    cache,
    call,
    scheduler,
    setCapabilities: (next: HarnessCapabilities) => (capabilities = next),
  };
}

it('loads once for all who ask, and again when that has grown old', async () => {
  const { cache, call, scheduler } = openCache();
  cache.ensureFresh();
  cache.ensureFresh();
  expect(cache.getSnapshot()).toMatchObject({ loading: true });
  await scheduler.advance(CAPABILITY_MAX_AGE_MS);
  const loaded = cache.getSnapshot();
  expect(loaded).toMatchObject({ items: [{ harness: 'codex' }], loading: false });

  cache.ensureFresh();
  expect(call).toHaveBeenCalledTimes(1);
  await scheduler.advance(1);
  cache.ensureFresh();
  await scheduler.advance(0);
  expect(call).toHaveBeenCalledTimes(2);
  expect(cache.getSnapshot(), 'nothing has changed').toBe(loaded);
});

it('takes a burst of changes together, and never misses the last one', async () => {
  const { cache, call, scheduler, setCapabilities } = openCache();
  cache.requestCapabilities(false);
  setCapabilities({ supports_steer: true });
  cache.requestCapabilities(true);
  await scheduler.advance(1000);
  expect(call).toHaveBeenCalledTimes(2);
  expect(cache.getSnapshot().items).toMatchObject([{ capabilities: { supports_steer: true } }]);

  cache.requestCapabilities(false);
  cache.requestCapabilities(false);
  await scheduler.advance(1999);
  expect(call).toHaveBeenCalledTimes(2);
  await scheduler.advance(10_000);
  expect(call).toHaveBeenCalledTimes(3);
});

it('offers what is known while an answer is lost, and nothing on a guess after a refusal', async () => {
  const { cache, call, scheduler } = openCache();
  call.mockRejectedValueOnce(new NetworkError());
  cache.ensureFresh();
  await scheduler.advance(0);
  expect(cache.getSnapshot()).toEqual({ loading: true, failed: true });
  await scheduler.advance(1000);
  const { items } = cache.getSnapshot();
  expect(items).toHaveLength(1);

  call.mockRejectedValueOnce(new NetworkError());
  cache.requestCapabilities(true);
  await scheduler.advance(0);
  expect(cache.getSnapshot()).toEqual({ items, loading: false, failed: true });

  call.mockRejectedValueOnce(new Error('down'));
  cache.requestCapabilities(true);
  await scheduler.advance(0);
  expect(cache.getSnapshot()).toEqual({ loading: false, failed: true });
});

describe('harnessCapabilities', () => {
  it.each([
    { reported: undefined, offered: {}, why: 'an unknown agent can do nothing' },
    {
      reported: { supports_fork_context: true, supports_local_exec: false },
      offered: { supports_fork: true, supports_local_exec: false },
      why: 'either way to fork will do, and a refusal counts',
    },
    {
      reported: { supports_native_fork: true, supports_subagent_stop: true },
      offered: { supports_fork: true, supports_subagent_stop: true },
      why: 'what the service doesn’t tell of local runs blocks nothing',
    },
  ])('$why', ({ reported, offered }) => {
    const items = reported && [{ harness: 'codex', capabilities: reported }];
    expect(harnessCapabilities(items, 'codex')).toEqual({ ...NO_CAPABILITIES, ...offered });
  });
});
