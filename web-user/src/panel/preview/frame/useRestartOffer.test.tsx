import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useRestartOffer, type RestartOfferOptions } from './useRestartOffer.ts';

const MINUTE_MS = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  return () => {
    vi.useRealTimers();
  };
});

async function down(given: Partial<RestartOfferOptions> = {}) {
  const listening = vi.fn(async () => false);
  const ask = vi.fn((_port: number, _addr: string, onSent: () => void) => onSent());
  const reload = vi.fn();
  const options: RestartOfferOptions = {
    ...{ port: 3000, addr: 'localhost:3000', view: 'down', active: true, reload },
    host: { listening, ask },
    ...given,
  };
  const { result, rerender } = renderHook(useRestartOffer, { initialProps: options });
  await act(async () => {});
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const change = async (next: Partial<RestartOfferOptions>) => {
    rerender({ ...options, ...next });
    await act(async () => {});
  };
  const press = () => act(async () => result.current?.kind === 'restart' && result.current.run());
  return { listening, ask, reload, pass, change, press, kind: () => result.current?.kind };
}

it('loads the page again once the agent has restarted its server', async () => {
  const { listening, reload, pass, press, change, kind } = await down();
  expect(kind()).toBe('restart');
  await press();
  await pass(3_000);
  expect([kind(), reload.mock.calls.length]).toEqual(['pending', 0]);

  listening.mockResolvedValue(true);
  await change({ active: false });
  await pass(3_000);
  expect(reload).not.toHaveBeenCalled();
  await change({ active: true });
  await pass(3_000);
  expect([kind(), reload.mock.calls.length]).toEqual([undefined, 1]);
});

it('offers the restart again after three minutes in vain', async () => {
  const { pass, press, kind } = await down();
  await press();
  await pass(3 * MINUTE_MS + 3_000);
  expect(kind()).toBe('restart');
});

it.each<[string, Partial<RestartOfferOptions>, string | undefined]>([
  ['a page that fails on a server that runs', { host: { listening: async () => true } }, undefined],
  [
    'a chat that takes no messages',
    { host: { listening: async () => false, why: 'Paused' } },
    'no',
  ],
  ['an outside site', { port: undefined }, undefined],
  [
    'a view of this computer’s server that crashed',
    { direct: { shown: false, hasFailed: false }, host: { ask: () => {} } },
    undefined,
  ],
  [
    'one that couldn’t load',
    { direct: { shown: false, hasFailed: true }, host: { ask: () => {} } },
    'restart',
  ],
])('offers what can be done about %s', async (_name, given, kind) => {
  expect((await down(given)).kind()).toBe(kind);
});
