import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { createSteadyKeys } from './steadyKeys.ts';

const turn = (seq: number) => [
  fakeEvent(seq, 'message', { role: 'user', text: 'Go' }),
  fakeEvent(seq + 1, 'status', { status: 'turn_started' }),
  fakeEvent(seq + 2, 'thinking', { message_id: `t${seq}`, text: 'Hm', duration_ms: 4000 }),
  fakeEvent(seq + 3, 'message', { role: 'assistant', message_id: `m${seq}`, text: 'Done' }),
  fakeEvent(seq + 4, 'status', { status: 'turn_completed' }),
];
const log = [1, 11, 21].flatMap(turn);

it('holds on to the rows of a turn while its beginning and older turns arrive', () => {
  const keys = createSteadyKeys();
  const keysFrom = (position: number) => {
    const deriver = new TimelineDeriver();
    deriver.append(log.slice(position));
    keys.follow(deriver.rows());
    return deriver.rows().map((row) => {
      expect(keys.rowKeyOf(keys.of(row))).toBe(row.key);
      return keys.of(row);
    });
  };

  const middle = keysFrom(8);
  expect(middle[0]).toBe('14:answerChunk:m11#0');
  const whole = keysFrom(7);
  expect(whole).toEqual(expect.arrayContaining(middle));
  const more = keysFrom(3);
  expect(more).toEqual(expect.arrayContaining(whole));
  expect(keysFrom(0)).toEqual(expect.arrayContaining(more));
});
