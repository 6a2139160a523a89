/*
 * Runs callbacks of an authorization through the finishing cache and the bridge, with a fake
 * service that counts its calls. The outcomes show how answers and errors become results. The
 * counts show when a token is sent to the service and when a kept result is used instead.
 */
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import type { ConnectorCallback } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { expect, it, vi } from 'vitest';
import type { Services } from '../services/services.ts';
import { connectorOAuthBridge, createConnectorFinishCache } from './connectorResults.ts';

/** A service that answers each token with what `answer` makes of it. */
function fakeApi(answer: (finish: string) => unknown) {
  // Being async, it turns an error thrown by `answer` into a rejected promise, as a failing
  // request would be.
  const call = vi.fn(async (_operation: string, { finish }: { finish: string }) => answer(finish));
  return { api: { call } as unknown as Pick<Services, 'call'>, call };
}

/**
 * Leaves the field out altogether when there is no token.
 */
const pending = (finish?: string): ConnectorCallback => ({
  ...{ provider: 'github', status: 'pending' },
  ...(finish !== undefined && { finish }),
});
const failed = (reason: string, provider = 'github') => ({ provider, status: 'error', reason });
const fail = (error: Error) => () => {
  throw error;
};

// A provider named in the answer replaces the callback's own. Any status but 'connected' is an
// error, and one without a reason gets 'internal'. A thrown FORBIDDEN is told apart from other
// failures.
it.each([
  ['connected', () => ({ status: 'connected' }), { provider: 'github', status: 'connected' }],
  ['another provider', () => ({ provider: 'x', status: 'denied' }), failed('internal', 'x')],
  ['a reason', () => ({ status: 'error', reason: 'denied' }), failed('denied')],
  ['a stale token', fail(new ApiError('FORBIDDEN', '', 403)), failed('finish_rejected')],
  ['no answer', fail(new NetworkError()), failed('finish_failed')],
])('completes what is pending: %s', async (_case, answer, result) => {
  const finish = createConnectorFinishCache(fakeApi(answer).api);
  expect(await finish(pending('t'))).toEqual(result);
});

it('asks for nothing where nothing is pending, or the token is missing', async () => {
  const { api, call } = fakeApi(() => ({}));
  const finish = createConnectorFinishCache(api);
  expect(await finish({ provider: 'x', status: 'connected' })).toEqual({
    ...{ provider: 'x', status: 'connected' },
  });
  // An empty reason counts as none.
  expect(await finish({ provider: 'x', status: 'error', reason: '' })).toEqual(
    failed('internal', 'x'),
  );
  expect(await finish(pending())).toEqual(failed('missing_finish'));
  expect(call).not.toHaveBeenCalled();
});

// Failures are kept too, because a failed completion still resolves to a result. The loop brings
// eight different tokens, hence eight calls, and the repeated 'a' costs none. Using 'a' again
// doesn't renew its place, so the ninth token 'i' pushes it out, and the next 'a' is the tenth
// call.
it('completes a token once, also one that failed, and forgets the oldest of nine', async () => {
  const { api, call } = fakeApi(fail(new NetworkError()));
  const finish = createConnectorFinishCache(api);
  for (const token of ['a', 'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'a']) {
    expect(await finish(pending(token))).toEqual(failed('finish_failed'));
  }
  expect(call).toHaveBeenCalledTimes(8);
  await finish(pending('i'));
  await finish(pending('a'));
  expect(call).toHaveBeenCalledTimes(10);
});

it('tells every listener that is still there, and completes the token once for all', async () => {
  const { api, call } = fakeApi(() => ({ status: 'connected' }));
  const callbacks = createListeners<ConnectorCallback>();
  const port = { client: 'desktop' as const, onCallback: callbacks.add };
  const [stays, leaves] = [vi.fn(), vi.fn()];
  // Two bridges over the same `api` share one cache, which is why a single call serves both
  // listeners.
  connectorOAuthBridge(port, api).onResult(stays);
  const stop = connectorOAuthBridge(port, api).onResult(leaves);

  callbacks.emit(pending('t'));
  // Stops after the callback has arrived but before its result has, so unsubscribing from the port
  // alone would be too late. The bridge checks again when the result comes.
  stop();
  await vi.waitFor(() => expect(stays).toHaveBeenCalled());
  expect([call, stays, leaves].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);
});
