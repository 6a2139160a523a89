import { expect, it, vi } from 'vitest';
import { createConnectorOAuthPort, createOpenSessionRelay } from './relays.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

it('keeps the last link that comes too early for the first listener', () => {
  const bridge = createFakeBridge();
  const { onOpenSession, onOpenRoute } = createOpenSessionRelay(bridge);
  bridge.emit('app:openSession', { sessionId: 's1' });
  bridge.emit('app:openSession', { sessionId: 's2', seq: 7 });
  bridge.emit('app:openRoute', { route: '/settings' });

  const [first, second, route] = [vi.fn(), vi.fn(), vi.fn()];
  const remove = onOpenSession(first);
  onOpenSession(second);
  onOpenRoute(route);
  expect(first.mock.calls).toEqual([[{ sessionId: 's2', seq: 7 }]]);
  expect(second).not.toHaveBeenCalled();
  expect(route.mock.calls).toEqual([['/settings']]);

  remove();
  bridge.emit('app:openSession', { sessionId: 's3' });
  expect([first, second].map((listener) => listener.mock.calls.length)).toEqual([1, 1]);
});

it.each([
  { heldMs: 5 * 60_000 - 1, isDelivered: true },
  { heldMs: 5 * 60_000, isDelivered: false },
])('delivers a connector sign-in held for $heldMs ms: $isDelivered', ({ heldMs, isDelivered }) => {
  let nowMs = 0;
  const bridge = createFakeBridge();
  const port = createConnectorOAuthPort(bridge, () => nowMs);
  const callback = { provider: 'github', status: 'connected' } as const;
  bridge.emit('app:connectorCallback', callback);
  nowMs = heldMs;

  const listener = vi.fn();
  port.onCallback(listener);
  expect(listener.mock.calls).toEqual(isDelivered ? [[callback]] : []);
});
