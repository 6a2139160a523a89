import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { withoutCutSteps } from './cutTurn.ts';

const tool = (seq: number) =>
  fakeEvent(seq, 'tool', { tool_call_id: `c${seq}`, tool: 'Bash', phase: 'finished' });
const said = (seq: number) =>
  fakeEvent(seq, 'message', { role: 'assistant', message_id: `m${seq}`, text: 'Words' });
const end = fakeEvent(9, 'status', { status: 'turn_completed', turn: 1 });
const next = fakeEvent(10, 'message', { role: 'user', text: 'Go on' });

it.each([
  {
    case: 'a turn that is over',
    log: [said(5), tool(6), said(7), end, next],
    kinds: 'answerChunk result user',
  },
  { case: 'the only turn', log: [tool(6), said(7), end], kinds: 'answerChunk result' },
  {
    case: 'a turn at work',
    log: [said(5), tool(6), said(7)],
    kinds: 'answerChunk actionGroup answerChunk',
  },
  { case: 'a whole turn', log: [next, tool(11)], kinds: 'user actionGroup' },
])('of $case that the log begins in, shows $kinds', ({ log, kinds }) => {
  const deriver = new TimelineDeriver();
  deriver.append(log);
  expect(
    withoutCutSteps(deriver.rows())
      .map(({ kind }) => kind)
      .join(' '),
  ).toBe(kinds);
});
