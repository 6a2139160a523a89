import { expect, it, vi } from 'vitest';
import { createFakeScheduler } from '../testing/fakeScheduler.ts';
import { createRelayWatch } from './relayWatch.ts';

function setUp() {
  const clock = createFakeScheduler(1000);
  const markDirect = vi.fn(() => true);
  const emit = vi.fn();
  const onFallback = vi.fn();
  const watch = createRelayWatch({
    workspaceId: 'w1',
    memory: { markDirect },
    clock,
    emit,
    onFallback,
  });
  return { clock, markDirect, emit, onFallback, watch };
}

it('goes around a relay that stays silent, and measures the whole opening', async () => {
  const { clock, markDirect, emit, onFallback, watch } = setUp();
  watch.opening();
  await clock.advance(500);
  watch.linked({ route: 'relay' });
  expect(watch.pending()).toBe(true);
  await clock.advance(15_000);
  expect(markDirect).toHaveBeenCalledWith('w1');
  expect(onFallback.mock.calls).toEqual([['status_timeout']]);

  watch.opening();
  watch.linked({});
  await clock.advance(1000);
  watch.ready();
  watch.ready();
  expect(emit.mock.calls).toEqual([
    [
      {
        event: 'desktop_route_fallback',
        workspace_id: 'w1',
        reason: 'status_timeout',
        elapsed_ms: 15_500,
      },
    ],
    [
      {
        event: 'desktop_route_ready',
        workspace_id: 'w1',
        route: 'direct',
        open_to_ready_ms: 16_500,
        fallback_reason: 'status_timeout',
      },
    ],
  ]);
});

it('leaves a relay alone that reports something in time', async () => {
  const { clock, onFallback, watch } = setUp();
  watch.opening();
  watch.linked({ route: 'relay' });
  await clock.advance(14_999);
  watch.status();
  await clock.advance(60_000);
  expect(onFallback).not.toHaveBeenCalled();
});

it('falls back once in ten minutes, and only for failures of the relay', async () => {
  const { clock, emit, watch } = setUp();
  const openByRelay = () => {
    watch.opening();
    watch.linked({ route: 'relay' });
  };
  openByRelay();
  expect(watch.unavailable('desktop_not_ready')).toBe(false);
  watch.ready();
  await clock.advance(40_000);
  watch.rearm();
  await clock.advance(2000);
  expect(watch.unavailable('relay_closed')).toBe(true);
  expect(emit).toHaveBeenLastCalledWith(
    expect.objectContaining({ reason: 'relay_closed', elapsed_ms: 2000 }),
  );

  openByRelay();
  expect(watch.unavailable('relay_closed')).toBe(false);
  watch.linked({ route: 'direct' });
  await clock.advance(600_000);
  expect(watch.unavailable('relay_closed')).toBe(false);
});
