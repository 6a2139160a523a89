import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import type { ApprovalRow } from '@qd/core/timeline/rows.ts';
import { formatMessage } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import { requestView, type RequestFacts } from './requestView.ts';

const t = (...[text, values]: [Parameters<typeof formatMessage>[0], object?]) =>
  formatMessage(text, 'en', values as never);

type Case = Partial<ApprovalRow> & Partial<Omit<RequestFacts, 'row' | 'given'>>;

/** What stands for a request of this kind. The user's own answer is told by its status. */
function shown(kind: string, { isHosted = false, takesAsks = false, ...rest }: Case, given = {}) {
  const { by, runsLocally = false, approval, ...fields } = rest;
  const row = { resolved: false, approval: { approval_id: 'a', kind, ...approval }, ...fields };
  const answer = 'status' in given ? (given as LocalAnswer) : undefined;
  const facts = { row, given: answer, by, isHosted, takesAsks, runsLocally } as RequestFacts;
  return requestView(facts, t);
}

const mail = { approval: { action: {}, detail: 'To: Ann\nBody: Hi' } } as Partial<ApprovalRow>;
const command = { approval: { tool: 'Bash', detail: 'ls -l\nrm x' } } as Partial<ApprovalRow>;

it.each([
  ['permission', 'card', 'card', 'nothing'],
  ['question', 'card', 'card', 'note'],
  ['secret_request', 'card', 'note', 'note'],
  ['sensitive_path', 'card', 'note', 'note'],
  ['desktop_help', 'card', 'note', 'note'],
])('an open %s is a %s, with a dock a %s, and with one for all a %s', (kind, ...expected) => {
  const pages = [{}, { isHosted: true }, { isHosted: true, takesAsks: true }];
  expect(pages.map((page) => shown(kind, page))).toEqual(expected);
  // A failed answer may be given again.
  expect(shown(kind, {}, { status: 'failed', decision: 'deny' })).toBe('card');
});

it('an open e-mail is a card beside every dock', () => {
  expect(shown('permission', { ...mail, isHosted: true, takesAsks: true })).toBe('card');
});

const done = (decision: string, fields = {}) => ({ status: 'done', decision, ...fields });
const late = { status: 'conflict', decision: 'allow', error: 'Handled on another device' };

it.each<[text: string, kind: string, Case, given?: object]>([
  ['Allowed once', 'permission', command, done('allow')],
  ['You allowed', 'permission', { ...command, isHosted: true, takesAsks: true }, done('allow')],
  ['You denied', 'permission', { ...command, decision: 'deny', by: 'self' }, done('allow')],
  ['Allowed by this task’s rule', 'permission', { ...command, decision: 'allow', auto: true }],
  ['Allowed', 'permission', { ...command, decision: 'allow', by: 'user' }],
  ['Handled on another device', 'permission', command, late],
  ['You skipped this request', 'question', { decision: 'deny', by: 'self' }],
  [
    'By post',
    'question',
    { decision: 'answer', isHosted: true, takesAsks: true },
    done('answer', { answer: 'By post' }),
  ],
  ['Answered', 'question', { decision: 'answer', by: 'user' }],
  ['Email sent to Ann', 'permission', { ...mail, decision: 'allow' }],
  ['You chose not to send this email', 'permission', mail, done('deny')],
  ['Secret provided. The value stays out of the chat.', 'secret_request', {}, done('answer')],
  ['Handled on another device', 'secret_request', {}, late],
  ['Resolved', 'secret_request', { resolved: true }, late],
  ['Handled on another device', 'sensitive_path', {}, late],
  ['You denied this operation', 'sensitive_path', { decision: 'deny' }, late],
  [
    'You finished this step. Agent continued.',
    'desktop_help',
    { runsLocally: true },
    done('allow'),
  ],
  ['Resolved. Agent continued.', 'desktop_help', { decision: 'allow', by: 'user' }],
])('“%s” stands for a %s with %o and the answer %o', (text, kind, fields, given) => {
  const resolved = fields.resolved ?? fields.decision !== undefined;
  expect(shown(kind, { ...fields, resolved }, given)).toMatchObject({ text });
});

it('an answer stands beside its question, each of several on its own', () => {
  const questions = ['Where?', 'When?'].map((question) => ({ question_id: question, question }));
  const approval = { questions } as ApprovalRow['approval'];
  const answers = [
    { question: 'Where?', choices: ['Here', 'there'] },
    { question: 'When?', choices: ['Now'] },
  ];
  const row = { approval, resolved: true, decision: 'answer' };
  expect(shown('question', { ...row, answers })).toMatchObject({
    answers: [
      { question: 'Where?', text: 'Here, there' },
      { question: 'When?', text: 'Now' },
    ],
  });
  expect(shown('question', row)).toMatchObject({
    answers: [{ question: 'Where?\nWhen?', text: 'Answered' }],
  });
});
