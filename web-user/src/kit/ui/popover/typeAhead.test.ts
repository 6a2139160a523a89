import { beforeEach, expect, it, vi } from 'vitest';
import { createTypeAhead } from './typeAhead.ts';

const options = ['Apple', 'Banana', 'Beet', ' berry'].map((textContent) => ({ textContent }));

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

/** Types one letter after another, each search starting from what the one before found. */
function search(letters: string, pauseMs: number) {
  const find = createTypeAhead();
  let focused: (typeof options)[number] | undefined;
  for (const letter of letters) {
    focused = find(letter, options, focused) ?? focused;
    vi.advanceTimersByTime(pauseMs);
  }
  return focused?.textContent;
}

it.each([
  { letters: 'b', pauseMs: 0, found: 'Banana', why: 'the first that begins with the letter' },
  { letters: 'bb', pauseMs: 701, found: 'Beet', why: 'a pause steps on to the next' },
  { letters: 'bbbb', pauseMs: 701, found: 'Banana', why: 'it starts over at the end' },
  { letters: 'BE', pauseMs: 100, found: 'Beet', why: 'quick letters make the text longer' },
  { letters: 'bb', pauseMs: 100, found: 'Banana', why: 'nothing begins with "bb"' },
])('"$letters" finds $found: $why', ({ letters, pauseMs, found }) => {
  expect(search(letters, pauseMs)).toBe(found);
});
