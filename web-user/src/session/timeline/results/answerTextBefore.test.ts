import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { answerTextBefore } from './answerTextBefore.ts';

const row = (kind: string, fields: object = {}) =>
  ({ key: JSON.stringify(fields), kind, turnId: '1', ...fields }) as TimelineRow;
const chunk = (messageId: string, markdown: string, parent?: string) =>
  row('answerChunk', { messageId, markdown, parent });

it('joins what the agent wrote directly above a result', () => {
  const rows = [
    chunk('m0', 'Before the step.'),
    row('actionGroup'),
    chunk('m1', 'One.\n\n'),
    chunk('m1', 'Two.'),
    row('media'),
    chunk('m2', 'Three.\n'),
    row('result', { key: 'r1' }),
    chunk('m3', 'Inside a subagent.', 'tool'),
    row('result', { key: 'r2' }),
  ];
  expect(answerTextBefore(rows, 'r1')).toBe('One.\n\nTwo.\n\nThree.');
  expect(answerTextBefore(rows, 'r1', 8)).toBe('One.\n\nTwo.\n\nThree.');
  expect(answerTextBefore(rows, 'r2', 8)).toBe('');
  expect(answerTextBefore(rows, 'r3')).toBe('');
});
