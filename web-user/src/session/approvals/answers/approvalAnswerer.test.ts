/*
 * Tests how answers to approvals are sent, repeated, timed out, refused and forgotten. The fake
 * service leaves each call open until the test accepts or refuses it, and time passes only when
 * the fake scheduler is advanced, so late and lost replies can be played in any order. Most checks
 * read the stored answer that a card would show. The last test plays random sequences against a
 * small model of the service and compares the stored answer with what that model decided.
 */
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import * as fc from 'fast-check';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { clearSessionStores, selectAnswer, sessionAnswers } from '#app/sessionMemory.ts';
import { initI18n } from '#kit/text/language.ts';
import {
  createApprovalAnswerer,
  MAX_ANSWERS,
  type AnsweredApproval,
  type ApprovalAnswererOptions,
  type ApprovalChoice,
} from './approvalAnswerer.ts';

/**
 * The reason goes into the details of the error. Left undefined, it makes a refusal that gives
 * none.
 */
const refusal = (code: string, reason?: string) =>
  new ApiError(code, 'No', 409, { code, details: { reason } });

/**
 * Waits until the promises set off by the step have settled, so a test can check the stored result
 * right after awaiting it.
 */
function settleAfter(step: () => void): Promise<void> {
  step();
  return settlePromises();
}

/** A service in which each call ends as the test says, or when it is cancelled. */
function start() {
  const stores = createStores();
  const scheduler = createFakeScheduler();
  const realtime = { resync: vi.fn(async () => {}) };
  const calls: {
    body: Record<string, unknown>;
    key?: string;
    wholeKey?: unknown;
    accept: () => Promise<void>;
    refuse: (error: unknown) => Promise<void>;
  }[] = [];
  const call = (_operation: string, body: object, options: Record<string, unknown>) => {
    const { promise, resolve, reject } = Promise.withResolvers<object>();
    const signal = options.signal as AbortSignal;
    // An aborted call is rejected at once. If the test accepts it later, that has no effect, since
    // a promise settles only once.
    signal.addEventListener('abort', () => reject(new Error('Cancelled')));
    calls.push({
      body: body as Record<string, unknown>,
      // Without the page's own part.
      key: (options.idempotencyKey as string).replace(/:[^:]{36}:/, ':'),
      wholeKey: options.idempotencyKey,
      accept: () => settleAfter(() => resolve({})),
      refuse: (error) => settleAfter(() => reject(error)),
    });
    return promise;
  };
  const api = { call } as unknown as ApprovalAnswererOptions['api'];
  const { answer, hasTaskRule } = createApprovalAnswerer({ stores, api, realtime, scheduler });
  return {
    stores,
    realtime,
    scheduler,
    calls,
    hasTaskRule,
    answer: (choice: ApprovalChoice, approval: AnsweredApproval = { approval_id: 'a1' }) =>
      answer('s1', approval, choice),
    // Reads from the store, not from the promise of the answer, which the tests mostly leave
    // unawaited.
    result: (id = 'a1') => selectAnswer('s1', id)(sessionAnswers(stores).getState()),
  };
}

const allow: ApprovalChoice = { decision: 'allow' };
const deny: ApprovalChoice = { decision: 'deny' };

beforeEach(() => void initI18n({ initial: 'en' }));

it('sends one answer, however often and with whatever the user clicks', async () => {
  const { answer, calls, result } = start();
  // The first click decides. The two that follow while it is being sent, and the denial after it
  // is done, must neither make a call nor change the result.
  void answer(allow);
  void answer(allow);
  void answer(deny);
  expect(result()).toEqual({ decision: 'allow', status: 'sending' });
  await calls[0]!.accept();
  void answer(deny);
  expect(result()).toEqual({ decision: 'allow', status: 'done' });
  expect(calls.map(({ body, key }) => [body, key])).toEqual([
    [{ approval_id: 'a1', decision: 'allow' }, 'a1:1'],
  ]);
});

it('repeats an answer under its key, and sends another one or a secret under a new one', async () => {
  const { answer, calls, result } = start();
  // Gives an answer, lets it fail as if the network were down, and returns the key it went out
  // under.
  const again = async (choice: ApprovalChoice, approval?: AnsweredApproval) => {
    void answer(choice, approval);
    await calls.at(-1)!.refuse(new NetworkError('Down'));
    return calls.at(-1)!.key;
  };
  // The second denial repeats the key of the first. The number is that of the attempt which first
  // carried the choice: the allowance went out at attempts 1 and 2 as 1, the denial at 3 and 4 as
  // 3.
  expect([await again(allow), await again(allow), await again(deny), await again(deny)]).toEqual([
    'a1:1',
    'a1:1',
    'a1:3',
    'a1:3',
  ]);
  expect(result()).toMatchObject({ status: 'failed', decision: 'deny' });

  const secret = { approval_id: 'k1', kind: 'secret_request' };
  const provided: ApprovalChoice = { decision: 'answer', secretValue: 'hunter2' };
  // The same secret gets a new key each time. The count starts at 1 again because it runs for each
  // approval on its own.
  expect([await again(provided, secret), await again(provided, secret)]).toEqual(['k1:1', 'k1:2']);
  expect(calls.at(-1)!.body).toMatchObject({ secret_value: 'hunter2' });
  // An exact comparison, so the test fails if the secret value gets into the stored answer.
  expect(result('k1')).toEqual({ decision: 'answer', status: 'failed', error: expect.anything() });
});

it('lets whoever answers second, on another device, hear that somebody was faster', async () => {
  // Two separate starts stand for two devices, with nothing shared between their stores.
  const [first, second] = [start(), start()];
  void first.answer(allow);
  void second.answer(deny);
  // Without the page's own part both keys read "a1:1", so the whole keys have to be compared. Were
  // they equal, the service would take the denial for a repetition and confirm it.
  const [allowed, denied] = [first.calls[0]!, second.calls[0]!];
  await allowed.accept();
  // The service takes the same key for the same answer, sent again.
  if (denied.wholeKey === allowed.wholeKey) await denied.accept();
  else await denied.refuse(refusal('CONFLICT'));
  expect(first.result()).toEqual({ decision: 'allow', status: 'done' });
  expect(second.result()).toMatchObject({ status: 'conflict', error: 'Handled on another device' });
});

describe('an answer without a reply', () => {
  it('can be given again after a while, and still counts when the service has taken it', async () => {
    const { answer, calls, result, scheduler, hasTaskRule } = start();
    const settled = vi.fn();
    void answer({ decision: 'allow', scope: 'session' }).then(settled);
    // A permission for the session counts as soon as it is sent, is dropped at the timeout and
    // counts again once the late reply confirms it.
    expect(hasTaskRule('s1')).toBe(true);
    await scheduler.advance(15_000);
    // The caller's promise ends at the timeout although the call itself is still open.
    expect(settled).toHaveBeenCalledOnce();
    expect(result()).toMatchObject({ status: 'failed', timedOut: true });
    expect(hasTaskRule('s1')).toBe(false);

    await calls[0]!.accept();
    expect(result()).toEqual({ decision: 'allow', scope: 'session', status: 'done' });
    expect(hasTaskRule('s1')).toBe(true);
  });

  it('is withdrawn when the user decides otherwise', async () => {
    const { answer, calls, result, scheduler } = start();
    void answer(allow);
    await scheduler.advance(15_000);
    void answer(deny);
    // The connection is back: only the denial may still arrive.
    await calls[0]!.accept();
    // The new decision has aborted the first call, so its late acceptance must not turn the denial
    // into an allowance.
    expect(result()).toEqual({ decision: 'deny', status: 'sending' });
    await calls[1]!.accept();
    expect(result()).toEqual({ decision: 'deny', status: 'done' });
  });

  it('never shows in the place of what the service decided', async () => {
    const { answer, calls, result, scheduler, realtime } = start();
    void answer(allow);
    await scheduler.advance(15_000);
    void answer(deny);
    // The allowance had arrived, only its reply got lost.
    await calls[1]!.refuse(refusal('CONFLICT'));
    expect(result()).toMatchObject({ status: 'conflict', error: 'Handled on another device' });
    // The page can't tell from the conflict what was decided, so it has to fetch the session's
    // state anew.
    expect(realtime.resync).toHaveBeenCalledWith('s1');
  });
});

// The syncs column tells whether the session is fetched again, which goes with the status
// "conflict". In the last row the reason is the name of a property that plain objects inherit. A
// careless table lookup would find it, but the error's own message must show.
it.each([
  { code: 'CONFLICT', reason: 'approval_expired', status: 'conflict', error: /expired/, syncs: 1 },
  { code: 'CONFLICT', reason: undefined, status: 'conflict', error: /another device/, syncs: 1 },
  {
    code: 'CONFLICT',
    reason: 'control_device_offline',
    status: 'failed',
    error: /offline/,
    syncs: 0,
  },
  {
    code: 'INVALID_ARGUMENT',
    reason: 'too_many_answers',
    status: 'failed',
    error: /^Single/,
    syncs: 0,
  },
  { code: 'INVALID_ARGUMENT', reason: 'constructor', status: 'failed', error: /^No$/, syncs: 0 },
])('tells why it was refused: $code, $reason', async ({ code, reason, status, error, syncs }) => {
  const { answer, calls, result, realtime } = start();
  void answer(allow);
  await calls[0]!.refuse(refusal(code, reason));
  expect(result()).toMatchObject({ status, error: expect.stringMatching(error) });
  // The field is true or absent, never false.
  expect(result()?.expired).toBe(reason === 'approval_expired' || undefined);
  expect(realtime.resync).toHaveBeenCalledTimes(syncs);
});

it('forgets the oldest answers, but none that is on its way', async () => {
  const { answer, calls, result } = start();
  // Fills the store to its limit with answers that are all still being sent.
  for (let index = 0; index < MAX_ANSWERS; index += 1) {
    void answer(allow, { approval_id: `a${index}` });
  }
  await calls[1]!.accept();
  // This one goes over the limit and pushes out a1, the only finished answer. For b2 there is
  // nothing finished left to drop, so a0 and a2 stay although they are older.
  void answer(allow, { approval_id: 'b1' });
  void answer(allow, { approval_id: 'b2' });
  expect([result('a0'), result('a1'), result('a2')]).toEqual([
    { decision: 'allow', status: 'sending' },
    undefined,
    { decision: 'allow', status: 'sending' },
  ]);
});

it('keeps nothing that arrives after a sign-out', async () => {
  const { answer, calls, stores } = start();
  void answer({ decision: 'deny', answer: 'Not on a Friday' });
  // The call is still open when the stores are cleared. Its reply must not write the answer back.
  clearSessionStores(stores);
  await calls[0]!.accept();
  expect(sessionAnswers(stores).getState()).toEqual({ bySession: {} });
});

/**
 * "denyElsewhere" is a decision made on another device. "arrive" lets a request reach the service
 * without a reply, while "lose" ends a call with a network error, whether or not it had arrived.
 */
const step = fc.oneof(
  fc.record({ do: fc.constantFrom('allow' as const, 'deny' as const, 'denyElsewhere' as const) }),
  // Requests reach the service, and its replies the page, in any order or never.
  fc.record({ do: fc.constantFrom('arrive' as const, 'reply' as const), n: fc.nat(3) }),
  fc.record({ do: fc.constantFrom('lose' as const), n: fc.nat(3) }),
  fc.record({ do: fc.constant('wait' as const) }),
);
/**
 * Taken from the generator, so the type follows when a kind of step is added.
 */
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

it('never shows as done what the service has not decided, whatever is late or lost', async () => {
  await fc.assert(fc.asyncProperty(fc.array(step, { maxLength: 20 }), staysTrue), {
    numRuns: 1500,
  });
});

async function staysTrue(steps: Step[]): Promise<void> {
  const { answer, calls, result, scheduler } = start();
  // The model of the service: the first decision to arrive stands, and later ones don't change it.
  let decided: { decision: unknown; key?: string } | undefined;
  // Whether the service confirmed each call, by its index. It is fixed at the first arrival, so a
  // later reply says the same.
  const arrived = new Map<number, boolean>();

  /** Under one key an answer counts once, and is confirmed each time. */
  function arrive(index: number): void {
    const { body, key } = calls[index]!;
    decided ??= { decision: body.decision, key };
    // If an allowance is lost and sent again under "a1:1", both calls carry the deciding key and
    // are confirmed. A decision from elsewhere has no key, so each call that arrives after it is a
    // conflict.
    if (!arrived.has(index)) arrived.set(index, decided.key === key);
  }
  async function reply(index: number): Promise<void> {
    arrive(index);
    if (arrived.get(index)) await calls[index]!.accept();
    else await calls[index]!.refuse(refusal('CONFLICT'));
  }

  for (const next of steps) {
    // Maps n onto the calls made so far: with two calls, 3 becomes index 1. Without calls it
    // divides by 1, since a remainder by 0 would be NaN.
    const index = 'n' in next ? next.n % Math.max(calls.length, 1) : 0;
    if (next.do === 'allow') void answer(allow);
    else if (next.do === 'deny') void answer(deny);
    else if (next.do === 'denyElsewhere') decided ??= { decision: 'deny' };
    else if (next.do === 'wait') await scheduler.advance(15_000);
    else if (calls.length === 0) continue;
    else if (next.do === 'arrive') arrive(index);
    else if (next.do === 'reply') await reply(index);
    else await calls[index]!.refuse(new NetworkError('Down'));
    await settlePromises();

    const shown = result();
    // "done" may show only the decision that the service holds, and "conflict" only once it holds
    // one.
    if (shown?.status === 'done') expect(shown.decision).toBe(decided?.decision);
    if (shown?.status === 'conflict') expect(decided).toBeDefined();
  }
  // Nobody is left without a way to answer, or with an answer that never ends.
  await scheduler.advance(15_000);
  // Whatever was still open has timed out by now. The result is undefined if no step gave an
  // answer, which passes too.
  expect(result()?.status).not.toBe('sending');
}
