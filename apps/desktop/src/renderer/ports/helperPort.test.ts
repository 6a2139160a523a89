/*
 * Checks that the many states of the local program boil down to changes of one ability, and that
 * batched events arrive singly and in order.
 */
import { expect, it, vi } from 'vitest';
import { createHelperPort, helperCaps } from './helperPort.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

it('tells when the computer becomes able to run sessions, and when no longer', () => {
  const bridge = createFakeBridge();
  const onCapabilitiesChanged = helperCaps(createHelperPort(bridge), { state: 'unavailable' });
  const listener = vi.fn();
  onCapabilitiesChanged(listener);
  // The first three states all count as able, so only the first and the last of the four bring
  // news.
  for (const state of ['starting', 'started', 'restarting', 'unavailable'] as const) {
    bridge.emit('helper:status', { state });
  }

  const caps = (can: boolean) => ({ canRunLocal: can, canSync: can, canLocalFiles: can });
  expect(listener.mock.calls).toEqual([[caps(true)], [caps(false)]]);
});

it('hands on the events of a batch one by one', () => {
  const bridge = createFakeBridge();
  const seen: string[] = [];
  createHelperPort(bridge).onEvent(({ type }) => seen.push(type));
  // One emit carries two events, and the listener runs once for each.
  bridge.emit('helper:events', [
    { type: 'a', data: 1 },
    { type: 'b', data: 2 },
  ]);
  expect(seen).toEqual(['a', 'b']);
});
