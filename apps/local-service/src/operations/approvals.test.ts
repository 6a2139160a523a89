import { expect, it } from 'vitest';
import { openApprovals } from '../agent/history.ts';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';

async function askThrough(word: string) {
  const bench = createAgentBench();
  const log = bench.addSession();
  async function send(clientMsgId: string) {
    bench.call('session.SendMessage', { session_id: 's1', clientMsgId, text: word });
    await settle();
    return openApprovals(log.events)[0]!.approval_id;
  }
  const approval_id = await send('m1');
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
  await send('m2');
  await clock.advance(500);
  await settle();
  expect(log.session.state).toBe('idle');
  expect(
    log.events.filter(({ payload }) => (payload as any).status === 'approval_resolved'),
  ).toMatchObject([
    { payload: { answered_by: 'u_lin', approval_scope: 'session' } },
    { payload: { answered_by: 'runner', approval_scope: 'session' } },
  ]);
});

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
