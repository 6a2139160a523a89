import { TimelineDeriver } from '@qd/core/domain/rows/timelineDeriver.ts';
import type { StreamingState } from '@qd/core/stores/streaming.ts';
import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { StreamChunkCache } from './StreamChunkCache.ts';
import { readStreamSlots, streamSlots } from './streamSlots.ts';

const paragraph = (n: number) => `Paragraph ${n}: ${'all is well. '.repeat(60)}\n\n`;
const answer = [1, 2, 3, 4, 5].map(paragraph).join('');

function writing(text: string, parent?: string): StreamingState {
  return {
    turnId: '2',
    answers: { m1: { messageId: 'm1', text, parent } },
    thinking: { t1: { messageId: 't1', text: 'Hm', startedAt: 0, parent } },
    order: ['t1', 'm1'],
  };
}

it('gives what is written the keys and the chunks that it will be stored with', () => {
  const deriver = new TimelineDeriver();
  deriver.append([
    fakeEvent(1, 'message', { role: 'user', text: 'Go', clientMsgId: 'c1' }),
    fakeEvent(2, 'status', { status: 'turn_started', turn: 1 }),
  ]);
  const cache = new StreamChunkCache();
  const slots = readStreamSlots(streamSlots(writing(answer), cache, deriver.rows().at(-1)?.turnId));

  deriver.append([
    fakeEvent(3, 'thinking', { message_id: 't1', text: 'Hm', duration_ms: 5000 }),
    fakeEvent(4, 'message', { role: 'assistant', message_id: 'm1', text: answer }),
  ]);
  const stored = deriver.rows().filter(({ kind }) => kind === 'thinking' || kind === 'answerChunk');
  expect(slots.map(({ key }) => key)).toEqual(stored.map(({ key }) => key));
  expect(slots.length).toBeGreaterThan(2);
  const hashes = stored.flatMap((row) => (row.kind === 'answerChunk' ? row.hash : []));
  expect(cache.chunks('m1', answer).chunks.map(({ hash }) => hash)).toEqual(hashes);
});

it('stays the same text until another slot is needed', () => {
  const cache = new StreamChunkCache();
  const slotsOf = (text: string) => streamSlots(writing(text), cache, '1');
  expect(slotsOf('Hello')).toBe(slotsOf('Hello world'));
  expect(readStreamSlots(slotsOf(answer)).length).toBeGreaterThan(
    readStreamSlots(slotsOf('')).length,
  );
});

it.each([
  { name: 'nothing', state: undefined, lastTurnId: '1', keys: [] },
  { name: 'a subagent', state: writing('Hi', 'call-1'), lastTurnId: '1', keys: [] },
  {
    name: 'the first words of a session',
    state: writing('Hi'),
    lastTurnId: undefined,
    keys: ['2:thinking:t1', '2:answerChunk:m1#0'],
  },
])('has the slots $keys for $name', ({ state, lastTurnId, keys }) => {
  const slots = readStreamSlots(streamSlots(state, new StreamChunkCache(), lastTurnId));
  expect(slots.map(({ key }) => key)).toEqual(keys);
});
