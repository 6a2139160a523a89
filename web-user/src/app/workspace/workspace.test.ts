/*
 * Tests the loaders, the stored workspace id, the plan rules and the badge without a service or a
 * browser. Calls are replaced by small functions that answer from prepared values, storage by a
 * fake, and the clock by a fixed time.
 */
import type { Environment } from '@qd/contracts/workspace.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { describe, expect, it } from 'vitest';
import { loadAccount } from './account.ts';
import { envStatusBadge } from './envStatusBadge.ts';
import { createEnvironmentLoader, isProvisioning } from './environment.ts';
import { readLastWorkspace, rememberWorkspace } from './lastWorkspace.ts';
import { isPlanGated, isUnpaid, planSheetInfo, type PlanIntent } from './plan.ts';

const notFound = toApiError(404, { code: 'NOT_FOUND' });

it('gives a new user the workspace that the service makes at the first look', async () => {
  let hasWorkspace = false;
  const call = async (operation: string) => {
    if (operation === 'workspace.Get') {
      if (!hasWorkspace) throw notFound;
      return { workspace_id: 'w1' };
    }
    // Holds the user's answer back until the first `workspace.Get` has failed. The second one
    // succeeds only if `loadAccount` waits for the user before it asks again.
    await new Promise((resolve) => setTimeout(resolve));
    hasWorkspace = true;
    return { user_id: 'u1' };
  };
  await expect(loadAccount(call as ApiClient['call'])).resolves.toEqual({
    user: { user_id: 'u1' },
    workspace: { workspace_id: 'w1' },
  });
});

describe('the cloud server that is asked for early', () => {
  const running = { state: 'running' };
  // `expected` is asked for early, then `w1` is loaded. In the third row the early call takes the
  // network error and `load` asks again; in the last one the early answer belongs to `w2` and is
  // passed over, so `w1` needs a call of its own.
  it.each([
    { expected: 'w1', answers: [running], env: running, why: 'it is the right one' },
    { expected: 'w1', answers: [notFound], env: null, why: 'there is none' },
    { expected: 'w1', answers: [new NetworkError(), running], env: running, why: 'it failed' },
    { expected: 'w2', answers: [notFound, running], env: running, why: 'the user has moved' },
  ])('saves a call when it can: $why', async ({ expected, answers, env }) => {
    // A copy, because `shift` would otherwise empty the row's own array.
    const left = [...answers];
    const call = async () => {
      const answer = left.shift();
      if (answer instanceof Error) throw answer;
      return answer;
    };
    const environments = createEnvironmentLoader(call as ApiClient['call']);
    environments.expect(expected);
    await expect(environments.load('w1')).resolves.toEqual(env);
    // Nothing left means that no expected call was saved by mistake. One call too many would have
    // got undefined, and failed the check above.
    expect(left).toEqual([]);
  });
});

it('remembers the workspace of each server, and takes over what older versions kept', async () => {
  const storage = createFakeStorage({ prefs: { 'workspace.lastId': 'w1' } });
  await expect(readLastWorkspace(storage, 'a.example')).resolves.toBe('w1');
  await rememberWorkspace(storage, 'a.example', 'w2');
  // The old key is gone after the first write, which is why `b.example` finds nothing below,
  // though `a.example` could still read `w1` from it before.
  expect(storage.dump('prefs')).toEqual({ 'workspace.lastId@a.example': 'w2' });
  await expect(readLastWorkspace(storage, 'b.example')).resolves.toBeUndefined();
});

// A pending operation outweighs the state: `replacing` alone would count as on its way, but with
// `stop` pending it doesn't.
it.each<{ env: Environment; is: boolean }>([
  { env: { state: 'provisioning' }, is: true },
  { env: { state: 'running', pending_operation: { kind: 'resume' } }, is: true },
  { env: { state: 'replacing', pending_operation: { kind: 'stop' } }, is: false },
  { env: { state: 'retained' }, is: false },
])('$env is on its way to running: $is', ({ env, is }) => {
  expect(isProvisioning(env)).toBe(is);
});

// Gated and unpaid are separate questions. An expired plan is gated yet not unpaid, as only `none`
// counts as unpaid where there is a plan. Without one nothing is gated, and the subscription's
// status decides: missing or `deleted` is unpaid.
it.each([
  { subscription: { plus: { state: 'none' } }, gated: true, unpaid: true },
  { subscription: { plus: { state: 'pending' } }, gated: false, unpaid: false },
  { subscription: { plus: { state: 'past_due', runnable: true } }, gated: false, unpaid: false },
  { subscription: { plus: { state: 'expired' } }, gated: true, unpaid: false },
  { subscription: { subscription: { status: 'active' } }, gated: false, unpaid: false },
  { subscription: { subscription: { status: 'deleted' } }, gated: false, unpaid: true },
  { subscription: {}, gated: false, unpaid: true },
])('$subscription: gated $gated, unpaid $unpaid', ({ subscription, gated, unpaid }) => {
  const plus = 'plus' in subscription ? subscription.plus : undefined;
  expect({ gated: isPlanGated(plus), unpaid: isUnpaid(subscription) }).toEqual({ gated, unpaid });
});

it('tells the plan sheet what the user wanted, and nothing that doesn’t belong to it', () => {
  const intent: PlanIntent = { kind: 'github.import', repos: ['a/b'] };
  expect(planSheetInfo({ intent })).toEqual({ action: 'project', intent });
  // An import intent belongs to `project`, so next to the action `schedule` it is dropped and the
  // action stays.
  expect(planSheetInfo({ action: 'schedule', intent })).toEqual({ action: 'schedule' });
  expect(planSheetInfo({ reason: undefined })).toBeNull();
});

describe('the state of the cloud server in words', () => {
  // Passed to the badge as its clock, so the ages are fixed: 09:55:00 is five minutes ago, and
  // 09:59:50, ten seconds ago, reads as just started.
  const now = Date.parse('2026-01-01T10:00:00Z');
  const suspend = (started_at?: string) => ({ kind: 'suspend', started_at });
  it.each([
    { env: { state: 'running' }, text: 'Running', tone: 'success' },
    { env: { state: 'melting' }, text: 'melting', tone: 'neutral' },
    {
      env: { state: 'running', pending_operation: suspend('2026-01-01T09:55:00Z') },
      text: 'Pausing · Started 5 min ago',
      tone: 'info',
    },
    {
      env: { state: 'running', pending_operation: suspend('2026-01-01T09:59:50Z') },
      text: 'Pausing · Just started',
      tone: 'info',
    },
    { env: { state: 'running', pending_operation: suspend() }, text: 'Pausing', tone: 'info' },
  ])('says “$text”', ({ env, text, tone }) => {
    const badge = envStatusBadge(env, now);
    expect([badge?.text.en, badge?.tone]).toEqual([text, tone]);
  });
});
