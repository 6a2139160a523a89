import type { ShellBridge } from '@qd/shell/bridge.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { withEarlyAnswers } from './earlyAnswers.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/** A host that gives each answer a number. */
function setUp() {
  let count = 0;
  const listeners = new Map<string, (() => void)[]>();
  const shell = {
    invoke: vi.fn<ShellBridge['invoke']>(async (channel) => `${channel} ${(count += 1)}`),
    on: vi.fn<ShellBridge['on']>((channel, listener) => {
      listeners.set(channel, [...(listeners.get(channel) ?? []), () => listener({})]);
      return () => {};
    }),
    pathForFile: vi.fn<ShellBridge['pathForFile']>(),
    expose: vi.fn<ShellBridge['expose']>(),
  };
  const { invoke } = withEarlyAnswers(shell);
  return {
    shell,
    invoke,
    early: count,
    emit: (channel: string) => listeners.get(channel)?.forEach((tell) => tell()),
  };
}

it('has the first answers at hand once, and none for a call with an argument', async () => {
  const { shell, invoke, early } = setUp();
  expect(await invoke('app:getInfo')).toBe('app:getInfo 1');
  expect(shell.invoke).toHaveBeenCalledTimes(early);
  expect(await invoke('app:getInfo')).toBe(`app:getInfo ${early + 1}`);
  expect(await invoke('auth:getToken', { forceRefresh: true })).toBe(`auth:getToken ${early + 2}`);
  expect(await invoke('auth:getToken')).toBe(`auth:getToken ${early + 3}`);
});

it.each([
  { why: 'a sign-in or sign-out', channel: 'auth:getToken', event: 'auth:changed' },
  { why: 'a change of what runs here', channel: 'helper:getStatus', event: 'helper:status' },
])('keeps no answer from before $why', async ({ channel, event }) => {
  const { invoke, early, emit } = setUp();
  emit(event);
  expect(await invoke(channel)).toBe(`${channel} ${early + 1}`);
});

it('asks anew when the page has long begun', async () => {
  const { invoke, early } = setUp();
  vi.advanceTimersByTime(10_000);
  expect(await invoke('auth:getToken')).toBe(`auth:getToken ${early + 1}`);
});

it('asks again when the host has failed', async () => {
  const { shell } = setUp();
  shell.invoke.mockRejectedValueOnce(new Error('主窗口不存在'));
  const { invoke } = withEarlyAnswers(shell);
  expect(await invoke('app:getInfo')).toMatch(/^app:getInfo \d+$/);
});
