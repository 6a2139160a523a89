import { describe, expect, it } from 'vitest';
import {
  approvalActor,
  approvalDecisionText,
  parseQuestionAnswers,
  type ApprovalDecision,
} from './approvalRecord.ts';

it.each([
  { answeredBy: undefined, actor: undefined },
  { answeredBy: 'runner', actor: 'runner' },
  { answeredBy: 'u1', actor: 'self' },
  { answeredBy: 'u2', actor: 'user' },
])('approvalActor takes $answeredBy for $actor', ({ answeredBy, actor }) => {
  expect(approvalActor(answeredBy, 'u1')).toBe(actor);
});

describe('approvalDecisionText', () => {
  it.each<ApprovalDecision & { text: string }>([
    { text: 'Resolved' },
    { decision: 'allow', scope: 'session', by: 'self', text: 'You allowed for this task' },
    { decision: 'allow', by: 'self', text: 'You allowed' },
    { decision: 'allow', scope: 'session', by: 'runner', text: 'Allowed by this task’s rule' },
    { decision: 'deny', scope: 'session', by: 'system', text: 'Auto-denied' },
    { decision: 'option 2', by: 'local', text: 'Replied on this computer' },
    { decision: 'allow', auto: true, text: 'Allowed by this task’s rule' },
    { decision: 'allow', auto: true, by: 'user', text: 'Allowed' },
    { decision: 'deny', auto: true, text: 'Denied' },
  ])('of $decision ($scope) by $by is "$text"', ({ text, ...decision }) => {
    expect(approvalDecisionText(decision).en).toBe(text);
  });
});

describe('parseQuestionAnswers', () => {
  const questions = [
    { question_id: '1', question: 'Which?' },
    { question_id: '2', question: 'Key?', secret: true },
    { question_id: '3', question: 'Why?' },
  ];

  it('tells each answer with its question, but for the secret one', () => {
    const output = JSON.stringify({
      answers: { 'Which?': ['a', ' b ', 3, ''], 'Key?': 'hunter2', 'Why?': ' so ' },
    });
    expect(parseQuestionAnswers({ questions }, output)).toEqual([
      { question: 'Which?', choices: ['a', 'b'] },
      { question: 'Why?', choices: ['so'] },
    ]);
  });

  it.each([
    { why: 'a single question', output: '{"answers":{"Which?":"a"}}', answer: 'a' },
    { why: 'an answer to nothing asked', output: '{"answers":{"Who?":"a"}}', answer: undefined },
    { why: 'a list of answers', output: '{"answers":["a"]}', answer: undefined },
    { why: 'a list', output: '[{"answers":{}}]', answer: undefined },
    { why: 'plain text', output: 'answers: a', answer: undefined },
    { why: 'no output', output: undefined, answer: undefined },
  ])('reads $why as $answer', ({ output, answer }) => {
    const given = parseQuestionAnswers({ question: 'Which?', questions: [] }, output);
    expect(given?.[0]?.choices[0]).toBe(answer);
  });
});
