/*
 * Checks that the wrapper from `withPlanRequired` reports a plan refusal to its listener and still
 * rejects with the very same error object.
 */
import { expect, it, vi } from 'vitest';
import { toApiError } from './errors.ts';
import { withPlanRequired } from './planGate.ts';

const message = { session_id: 's1', clientMsgId: 'm1', text: 'Hi' };

it('tells of a call that needs the paid plan and fails all the same', async () => {
  // The numeric `plan_id` is not a text, so the event leaves it out.
  const details = { reason: 'no_plan', plan_id: 7 };
  const failure = toApiError(402, { code: 'PLAN_REQUIRED', details });
  // A listener that throws must not replace the call's own failure.
  const listener = vi.fn(() => {
    throw new Error('listener');
  });
  const client = withPlanRequired({ call: () => Promise.reject(failure) }, listener);

  await expect(client.call('session.SendMessage', message)).rejects.toBe(failure);
  expect(listener.mock.calls).toEqual([[{ op: 'session.SendMessage', reason: 'no_plan' }]]);
});

it('says nothing of other failures', async () => {
  // Without a code in the body, the status 402 alone must not reach the listener.
  const failure = toApiError(402, {});
  const listener = vi.fn();
  const client = withPlanRequired({ call: () => Promise.reject(failure) }, listener);

  await expect(client.call('session.SendMessage', message)).rejects.toBe(failure);
  expect(listener).not.toHaveBeenCalled();
});
