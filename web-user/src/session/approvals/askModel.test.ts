import type { ApprovalPayload, ApprovalQuestion } from '@qd/contracts/approval.ts';
import { formatMessage } from '@qd/core/text.ts';
import { describe, expect, it } from 'vitest';
import { approvalCardKind, askOf, isDockKind } from './askModel.ts';
import { localDeviceActionName } from './localDeviceTools.ts';

const t = (...[pair, values]: [Parameters<typeof formatMessage>[0], object?]) =>
  formatMessage(pair, 'en', values as never);
const request = (fields: Partial<ApprovalPayload>): ApprovalPayload => ({
  approval_id: 'a1',
  kind: 'permission',
  ...fields,
});
const asked = (fields: Partial<ApprovalQuestion> = {}): ApprovalQuestion => ({
  question_id: 'q1',
  question: 'Where?',
  ...fields,
});
const options = [{ label: 'Here' }];

describe('a card', () => {
  it.each([
    { fields: { kind: 'permission' }, card: 'approval' },
    { fields: { kind: 'question', questions: [asked({ options })] }, card: 'choice' },
    { fields: { kind: 'question', questions: [asked()] }, card: 'question' },
    {
      fields: { kind: 'question', questions: [asked({ options }), asked({ options })] },
      card: 'question',
    },
    { fields: { kind: 'question', options: ['Here'] }, card: 'choice' },
    { fields: { kind: 'question' }, card: 'question' },
  ])('for $fields is called $card', ({ fields, card }) => {
    expect(approvalCardKind(request(fields))).toBe(card);
  });

  it.each([
    { fields: { kind: 'secret_request' }, alone: true, withAsks: true },
    { fields: { kind: 'question' }, alone: false, withAsks: true },
    { fields: { kind: 'permission' }, alone: false, withAsks: true },
    { fields: { action: { type: 'send_email' } }, alone: false, withAsks: false },
  ])('for $fields stands in the dock: $alone, $withAsks', ({ fields, alone, withAsks }) => {
    const approval = request(fields);
    expect([isDockKind(approval, false), isDockKind(approval, true)]).toEqual([alone, withAsks]);
  });
});

describe('a permission', () => {
  const choicesOf = (fields: Partial<ApprovalPayload>) =>
    askOf(request(fields), t).questions[0]!.options.map(({ choice }) => choice);
  const once = { decision: 'allow' };
  const forTask = { decision: 'allow', scope: 'session' };
  const never = { decision: 'deny' };

  it('is given for the whole task too, unless it lets something out', () => {
    expect(choicesOf({})).toEqual([once, forTask, never]);
    expect(choicesOf({ action: {} })).toEqual([once, never]);
  });

  it.each([
    { tool: 'Bash', title: { before: 'Allow ', tool: 'Bash', after: ' to run?' }, name: 'Bash' },
    {
      tool: 'mcp__qd_local__Grep',
      title: 'Allow searching files on your device?',
      name: 'Search files',
    },
    {
      tool: 'mcp__qd_local__constructor',
      title: 'Allow this action on your device?',
      name: 'Device action',
    },
  ])('for $tool says what would happen', ({ tool, title, name }) => {
    expect(askOf(request({ tool }), t).questions[0]!.title).toEqual(title);
    expect(localDeviceActionName(tool).en).toBe(name);
  });
});

it('takes own words in a form unless the agent wants one of its options', () => {
  const questions = [
    asked({ options }),
    asked({ options, allow_other: false }),
    asked({ allow_other: false }),
  ];
  const model = askOf(request({ kind: 'question', questions }), t);
  expect(model.questions.map(({ isFree }) => isFree)).toEqual([true, false, true]);
});
