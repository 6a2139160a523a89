import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { hasTopLevelStream, lastTurnEnd, trailingError } from './transcriptEnd.ts';

const row = (key: string, fields: Partial<TimelineRow>) =>
  ({ key, turnId: '1', ...fields }) as TimelineRow;
const user = row('u', { kind: 'user', text: 'go' });
const head = row('h', { kind: 'runHead', end: 'fail' });
const answer = row('a', { kind: 'answerChunk' });
const error = row('e', { kind: 'error', text: 'no' });
const result = row('r', { kind: 'result' });

it.each([
  { rows: [user, head, error, result], errorKey: 'e', end: 'fail' },
  { rows: [head, error, answer], errorKey: undefined, end: 'fail' },
  { rows: [head, error, user], errorKey: undefined, end: undefined },
  { rows: [], errorKey: undefined, end: undefined },
])('the rows end with the error $errorKey and the turn as $end', ({ rows, errorKey, end }) => {
  expect(trailingError(rows)?.key).toBe(errorKey);
  expect(lastTurnEnd(rows)).toBe(end);
});

it('tells the agent’s own writing from that of its subagents', () => {
  const streaming = (text: string, parent?: string) => ({
    turnId: '1',
    answers: { m1: { messageId: 'm1', text, parent } },
    thinking: {},
    order: ['m1'],
  });
  expect(hasTopLevelStream(streaming('Hi'))).toBe(true);
  expect(hasTopLevelStream(streaming('Hi', 'tool-1'))).toBe(false);
  expect(hasTopLevelStream(streaming(''))).toBe(false);
});
