/*
 * Checks with a fake host that listeners on one channel share a single host subscription, which
 * ends with the last of them, and that a failed subscription can be tried again.
 */
import { expect, it, vi } from 'vitest';
import { multiplexBridge } from './multiplexBridge.ts';
import { createFakeBridge } from './testing/fakeBridge.ts';

it('listens at the host once for all, and no longer than anybody wants it', () => {
  const host = createFakeBridge();
  const bridge = multiplexBridge(host);
  const listener = vi.fn();
  // The same function goes in twice, so three registrations stand behind one subscription.
  const removals = [listener, listener, vi.fn()].map((each) => bridge.on('window:state', each));
  expect(host.subscriptionCount('window:state')).toBe(1);

  const state = { focused: true, maximized: false, fullscreen: false, trafficLights: null };
  host.emit('window:state', state);
  expect(listener.mock.calls).toEqual([[state], [state]]);

  // Removing twice must not take the twin registration along: two calls before, one more now,
  // makes three.
  removals[0]!();
  removals[0]!();
  host.emit('window:state', state);
  expect(listener).toHaveBeenCalledTimes(3);

  for (const remove of removals) remove();
  expect(host.subscriptionCount('window:state')).toBe(0);
  bridge.on('window:state', listener);
  expect(host.subscriptionCount('window:state')).toBe(1);
});

it('leaves nothing behind of a channel that the host refuses', () => {
  const host = createFakeBridge();
  const on = vi.spyOn(host, 'on').mockImplementationOnce(() => {
    throw new Error('refused');
  });
  const bridge = multiplexBridge(host);

  expect(() => bridge.on('helper:status', () => {})).toThrow('refused');
  bridge.on('helper:status', () => {});
  // The second call shows that the refused channel wasn't remembered as subscribed.
  expect(on).toHaveBeenCalledTimes(2);
});
