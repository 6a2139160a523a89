import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { rowClassOf } from './rowClass.ts';

const row = (key: string, turnId: string, fields: Partial<TimelineRow>) =>
  ({ key, turnId, ...fields }) as TimelineRow;
const rows = [
  row('u', '1', { kind: 'user' }),
  row('h', '1', { kind: 'runHead', process: ['words', 'tools'] }),
  row('words', '1', { kind: 'answerChunk' }),
  row('tools', '1', { kind: 'actionGroup' }),
  row('kid', '1', { kind: 'answerChunk', parent: 'call' }),
  row('answer', '1', { kind: 'answerChunk' }),
  row('old', '0', { kind: 'answerChunk' }),
];

it('tells the words between the steps from the answer', () => {
  const classOf = rowClassOf(rows.filter((row) => row.kind === 'runHead'));
  expect(rows.map(classOf)).toEqual([
    undefined,
    'tl-inrun',
    'tl-narr tl-inrun',
    'tl-inrun',
    'tl-inrun',
    'tl-sum tl-inrun',
    'tl-sum',
  ]);
  expect(classOf({ key: 's', kind: 'answerChunk', messageId: 'm', index: 0 })).toBe('tl-sum');
  expect(classOf({ key: 's', kind: 'thinking', messageId: 'm' })).toBeUndefined();
});
