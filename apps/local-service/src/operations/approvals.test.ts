/*
 * Checks how requests for approval are answered, refused, expired and answered by the runner
 * itself. Each test sends a trigger word that makes the agent ask, then answers through the
 * service's calls and looks at the session's state and events. Time is faked: `clock.advance`
 * moves it, and `settle` lets pending work finish before the log is read.
 */
import { expect, it } from 'vitest';
import { openApprovals } from '../agent/history.ts';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';

/**
 * Starts a task with the word and waits until it asks. `send` fails if no request is open by then,
 * so a test that gets past it knows that one was.
 */
async function askThrough(word: string) {
  const bench = createAgentBench();
  const log = bench.addSession();
  async function send(clientMsgId: string) {
    bench.call('session.SendMessage', { session_id: 's1', clientMsgId, text: word });
    await settle();
    return openApprovals(log.events)[0]!.approval_id;
  }
  const approval_id = await send('m1');
  // Bound to the first request; later ones need a call with their own id.
  const answer = (params: object) =>
    bench.call('session.AnswerApproval', { approval_id, ...params });
  return { ...bench, log, send, answer };
}

it('takes one answer; a second one conflicts', async () => {
  const { answer } = await askThrough('#permission');
  answer({ decision: 'allow' });
  expect(() => answer({ decision: 'deny' })).toThrow(expect.objectContaining({ code: 'CONFLICT' }));
});

it('denies by itself what has expired, and says so to whoever answers then', async () => {
  const { answer, clock, log } = await askThrough('#sensitive');
  // Enough for the request to expire without an answer.
  await clock.advance(60_000);
  await settle();
  expect(log.session.state).toBe('idle');
  expect(() => answer({ decision: 'allow' })).toThrow(
    expect.objectContaining({ code: 'CONFLICT', details: { reason: 'approval_expired' } }),
  );
});

it('allows the next requests of a task by itself once the user has allowed all of them', async () => {
  const { answer, send, clock, log } = await askThrough('#permission');
  answer({ decision: 'allow', scope: 'session' });
  await settle();
  // The second request is still open when `send` returns. The runner answers it only as the clock
  // moves on.
  await send('m2');
  await clock.advance(500);
  await settle();
  expect(log.session.state).toBe('idle');
  // The array has to match in length too, so this also proves that there were exactly two answers:
  // the user's, then the runner's.
  expect(
    log.events.filter(({ payload }) => (payload as any).status === 'approval_resolved'),
  ).toMatchObject([
    { payload: { answered_by: 'u_lin', approval_scope: 'session' } },
    { payload: { answered_by: 'runner', approval_scope: 'session' } },
  ]);
});

it('asks again for another tool than the one that the user has allowed for the task', async () => {
  const { answer, clock, log } = await askThrough('#rule');
  answer({ decision: 'allow', scope: 'session' });
  await settle();
  await clock.advance(200);
  await settle();
  expect(openApprovals(log.events)).toMatchObject([{ tool: 'WebFetch' }]);
  // Waits much longer than the runner needed above, to show that this request isn't answered by
  // itself.
  await clock.advance(10_000);
  expect(log.session.state).toBe('waiting');
});

it('does what the user wants in place of what was denied, once all requests are answered', async () => {
  const { answer, call, log } = await askThrough('#requests');
  answer({ decision: 'deny', answer: 'Deploy by hand' });
  await settle();
  // Read once, after the first denial. The check in the loop shows that the session keeps waiting
  // until the last of these is answered.
  const rest = openApprovals(log.events);
  for (const { approval_id } of rest) {
    expect(log.session.state).toBe('waiting');
    call('session.AnswerApproval', { approval_id, decision: 'deny' });
  }
  await settle();
  expect(log.session.state).toBe('idle');
  // Skips the first message, so exactly one may follow, and it must carry the user's words.
  const answers = log.events.filter(({ type }) => type === 'message').slice(1);
  expect(answers).toMatchObject([{ payload: { text: expect.stringContaining('Deploy by hand') } }]);
});

it('takes no empty secret, and keeps none', async () => {
  const { answer, log } = await askThrough('#secret');
  // A refused value must leave the request open, or the valid answer after the loop would fail.
  for (const secret_value of [undefined, '', ' \n']) {
    expect(() => answer({ decision: 'answer', secret_value })).toThrow(
      expect.objectContaining({ code: 'INVALID_ARGUMENT', details: { field: 'secret_value' } }),
    );
  }
  answer({ decision: 'answer', secret_value: 't0p-s3cret' });
  await settle();
  expect(log.session.state).toBe('idle');
  // Searches the whole log as text, so the secret is found in whatever field it might end up.
  expect(JSON.stringify(log.events)).not.toContain('t0p-s3cret');
});

// `reason` is split off as the expected result; only the question's id and the answers are sent.
// The session must still be waiting afterwards, so a refused answer doesn't use up the request.
it.each([
  { question_id: 'gone', answers: ['Asia'], reason: 'unknown_question' },
  { question_id: 'region', answers: ['Asia', 'Europe'], reason: 'too_many_answers' },
  { question_id: 'region', answers: ['Mars'], reason: 'not_an_option' },
])('refuses $answers for "$question_id": $reason', async ({ reason, ...given }) => {
  const { answer, log } = await askThrough('#questions');
  expect(() => answer({ decision: 'answer', answers: [given] })).toThrow(
    expect.objectContaining({ code: 'INVALID_ARGUMENT', details: { reason } }),
  );
  expect(log.session.state).toBe('waiting');
});
