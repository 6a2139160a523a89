import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { clearWebAuth, setCookieSession } from '../platform/auth/webAuthStore.ts';
import { watchLiveness } from './liveness.ts';

const client = { setActivity: vi.fn(), checkAlive: vi.fn(), setNetwork: vi.fn(), close: vi.fn() };
let realtime: typeof client | undefined;
let resume: ((event: { kind: 'resume' }) => void) | undefined;
let stop: () => void;

function showPage(isShown: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isShown);
  document.dispatchEvent(new Event('visibilitychange'));
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.clearAllMocks();
  realtime = client;
  stop = watchLiveness(() => realtime as unknown as RealtimeClient | undefined, {
    onResume: (listener) => {
      resume = listener;
      return () => {
        resume = undefined;
      };
    },
  });
});
afterEach(() => stop());

it.each([
  { hiddenMs: 3_000, reason: 'foreground' },
  { hiddenMs: 12_000, reason: 'foreground-long' },
])('checks the connection after $hiddenMs ms out of sight: $reason', ({ hiddenMs, reason }) => {
  showPage(false);
  vi.advanceTimersByTime(hiddenMs);
  showPage(true);

  expect(client.setActivity.mock.calls.map(([{ visible }]) => visible)).toEqual([false, true]);
  expect(client.checkAlive.mock.calls).toEqual([[reason]]);
});

it('passes on what happens to network, computer and page', () => {
  window.dispatchEvent(new Event('offline'));
  window.dispatchEvent(new Event('online'));
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: false }));
  resume?.({ kind: 'resume' });

  expect(client.setNetwork.mock.calls).toEqual([['offline'], ['online']]);
  expect(client.checkAlive.mock.calls).toEqual([['foreground-long'], ['resume']]);
});

it('closes the connection once nobody is signed in', () => {
  setCookieSession({ user_id: 'u1', display_name: 'Ann' });
  expect(client.close).not.toHaveBeenCalled();
  clearWebAuth();
  expect(client.close).toHaveBeenCalledOnce();
});

it('does nothing before there is a connection, and after its end', () => {
  realtime = undefined;
  showPage(false);
  window.dispatchEvent(new Event('offline'));
  realtime = client;
  stop();
  showPage(true);
  clearWebAuth();

  expect(resume).toBeUndefined();
  for (const call of Object.values(client)) expect(call).not.toHaveBeenCalled();
});
