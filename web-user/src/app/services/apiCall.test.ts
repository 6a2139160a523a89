import type { ApiClient } from '@qd/core/api/client.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { withLineCheck } from './apiCall.ts';

it('has the connection looked at when an answer is slow', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const answers: PromiseWithResolvers<object>[] = [];
  const send = () => {
    answers.push(Promise.withResolvers<object>());
    return answers.at(-1)!.promise;
  };
  const realtime = { connectionStatus: 'open', checkAlive: vi.fn() } as const;
  const call = withLineCheck(send as unknown as ApiClient['call'], () => realtime);
  void call('account.GetMe', {});
  answers[0]!.resolve({});
  await vi.advanceTimersByTimeAsync(10_000);
  expect(realtime.checkAlive).not.toHaveBeenCalled();
  void call('account.GetMe', {});
  await vi.advanceTimersByTimeAsync(10_000);
  expect(realtime.checkAlive).toHaveBeenCalledOnce();
});
