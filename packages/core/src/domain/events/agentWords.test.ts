import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { expect, it } from 'vitest';
import { readApproval, readPlanItems } from './agentWords.ts';

it('keeps of a plan what can be drawn', () => {
  const items = [
    { id: 'a', title: 'Look', status: 'completed' },
    { id: 7, title: ['Think'], status: 'done' },
    null,
    'Write',
  ];
  expect(readPlanItems(items)).toEqual([{ id: 'a', title: 'Look', status: 'completed' }, {}]);
  expect(readPlanItems({ 0: 'Look' })).toEqual([]);
});

it('keeps of an agent’s questions those that can be read and answered', () => {
  const payload = {
    ...{ approval_id: 'a1', kind: 'question', tool: ['Ask'], question: 7, options: ['Yes', null] },
    questions: [
      null,
      { question_id: 'q1', question: { en: 'Which?' } },
      {
        ...{ question_id: 'q2', question: 'Which?', header: 3, multi_select: true },
        options: [{ label: {} }, { label: 'This', description: [] }, 'That'],
      },
    ],
  } as unknown as ApprovalPayload;
  const approval = readApproval(payload);
  expect(approval).toEqual({
    ...{ approval_id: 'a1', kind: 'question', options: ['Yes'] },
    questions: [
      { question_id: 'q2', question: 'Which?', multi_select: true, options: [{ label: 'This' }] },
    ],
  });
  expect(readApproval(payload)).toBe(approval);
});
