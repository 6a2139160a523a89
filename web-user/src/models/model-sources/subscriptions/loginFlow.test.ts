import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import type { Services } from '#app/services/services.ts';
import { isCallbackUrl } from './callbackUrl.ts';
import { createLoginFlow, type LoginTarget } from './loginFlow.ts';

const NEW: LoginTarget = { provider: 'chatgpt', name: 'Work' };

/** A sign-in whose requests wait until the test answers them. */
function openFlow(target = NEW) {
  const scheduler = createFakeScheduler();
  const asked: { what: string; body: object; answer: PromiseWithResolvers<unknown> }[] = [];
  const call = (operation: string, body: object) => {
    const what = operation.replace(/^account\.|SubscriptionLogin(Code)?$/g, '');
    const answer = Promise.withResolvers<unknown>();
    asked.push({ what, body, answer });
    return answer.promise;
  };
  const onSucceeded = vi.fn();
  const options = { call: call as Services['call'], scheduler, target, onSucceeded };
  const flow = createLoginFlow(options);
  return {
    ...flow,
    options,
    onSucceeded,
    /** The requests since the last time, by what they want. */
    takeAsked: () => asked.splice(0),
    answer: async (request: { answer: PromiseWithResolvers<unknown> }, login: object) => {
      request.answer.resolve({ login_id: '1', name: 'Work', account_id: 'sa_work', ...login });
      await settlePromises();
    },
    wait: () => scheduler.advance(2000),
  };
}

const names = (requests: { what: string }[]) => requests.map(({ what }) => what);

it('asks one at a time until the end, and cancels nothing that has ended', async () => {
  const { start, answer, takeAsked, wait, leave, store, onSucceeded } = openFlow();
  void start();
  const [started] = takeAsked();
  expect(started!.body).toEqual({
    ...{ provider: 'chatgpt', accept_terms: true, new_account: true, name: 'Work' },
    method: 'browser',
  });
  await answer(started!, { status: 'starting' });
  await wait();
  await wait();
  const polls = takeAsked();
  expect(names(polls)).toEqual(['Get']);
  polls[0]!.answer.reject(new Error('Down'));
  await wait();
  const [next] = takeAsked();
  await answer(next!, { status: 'failed' });
  await wait();
  leave();
  expect([store.getState().login?.status, names(takeAsked())]).toEqual(['failed', []]);
  expect(onSucceeded).not.toHaveBeenCalled();
});

it('drops what was asked before the code was taken, and succeeds once', async () => {
  const { start, answer, takeAsked, wait, submit, store, onSucceeded } = openFlow();
  void start();
  await answer(takeAsked()[0]!, { status: 'awaiting_code' });
  await wait();
  const [poll] = takeAsked();
  void submit('code');
  const [submission] = takeAsked();
  await answer(submission!, { status: 'exchanging' });
  await answer(poll!, { status: 'awaiting_code' });
  expect(store.getState()).toMatchObject({ login: { status: 'exchanging' }, isSubmitting: false });

  await wait();
  void submit('again');
  const [last, late] = takeAsked();
  await answer(last!, { status: 'succeeded' });
  await answer(late!, { status: 'succeeded' });
  expect(onSucceeded).toHaveBeenCalledTimes(1);
});

it('cancels a sign-in once, also one that began while its dialog was closed', async () => {
  const { start, answer, takeAsked, leave } = openFlow();
  void start();
  leave();
  leave();
  const [started] = takeAsked();
  await answer(started!, { status: 'starting' });
  const cancels = takeAsked();
  expect(cancels.map(({ what, body }) => [what, body])).toEqual([['Cancel', { login_id: '1' }]]);

  void start();
  expect(takeAsked(), 'the cancellation would end this one too').toEqual([]);
  await answer(cancels[0]!, {});
  await answer(takeAsked()[0]!, { login_id: '2', status: 'awaiting_user' });
  leave();
  leave();
  expect(names(takeAsked())).toEqual(['Cancel']);
});

it('leaves a sign-in to the next dialog, which follows it by then', async () => {
  const first = openFlow();
  const next = createLoginFlow(first.options);
  void first.start();
  const [started] = first.takeAsked();
  first.leave();
  void next.start();
  await first.answer(started!, { status: 'starting' });
  expect(names(first.takeAsked())).toEqual(['Start']);
});

it('leaves another window’s sign-in alone that it never showed', async () => {
  const { start, answer, takeAsked, leave } = openFlow();
  void start();
  leave();
  await answer(takeAsked()[0]!, { status: 'awaiting_user', name: 'Studio', account_id: 'sa_2' });
  expect(takeAsked()).toEqual([]);
});

it('ends the sign-in in the browser before it begins one with a device code, and stays with that', async () => {
  const { start, answer, takeAsked, switchToDeviceCode, store } = openFlow();
  void start();
  await answer(takeAsked()[0]!, { status: 'awaiting_code' });
  void switchToDeviceCode();
  const [cancelled, ...others] = takeAsked();
  expect([cancelled!.what, others, store.getState().isStarting]).toEqual(['Cancel', [], true]);
  cancelled!.answer.reject(new Error('Gone'));
  await settlePromises();
  const [started] = takeAsked();
  expect(started!.body).toMatchObject({ method: 'device_code' });
  await answer(started!, { login_id: '2', status: 'expired' } satisfies SubscriptionLogin);
  void start();
  expect(takeAsked()[0]!.body).toMatchObject({ method: 'device_code' });
});

const CALLBACK = 'http://localhost:1455/auth/callback?code=a&state=b';
it.each([
  [` ${CALLBACK} `, true],
  [CALLBACK.replace('localhost', '127.0.0.1'), true],
  [CALLBACK.replace('http', 'https'), false],
  [CALLBACK.replace('1455', '1456'), false],
  [CALLBACK.replace('localhost', 'localhost:1455@other.example'), false],
  [CALLBACK.replace('callback', 'callbacks'), false],
  [CALLBACK.replace('&state=b', '&state='), false],
  [CALLBACK + 'b'.repeat(4096), false],
  ['', false],
])('tells whether %.70s… is where a sign-in ends: %s', (text, isCallback) => {
  expect(isCallbackUrl(text)).toBe(isCallback);
});
