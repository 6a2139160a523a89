/*
 * Checks what `Status` has read out as its words change, and that no other component writes a live
 * region of its own. Fake timers stand in for the waits of `Status` and `announce`.
 */
import { render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Status } from './Status.tsx';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('says what comes with its words, and what they become, but nothing that has gone meanwhile', () => {
  // Returns only what was said since the last call. The first second outlasts the 300 ms that
  // `announce` waits, and the next five outlast the 2000 ms that a line stays, so the log is empty
  // again.
  const said = () => {
    vi.advanceTimersByTime(1000);
    const lines = [...document.querySelectorAll('.announced p')].map((line) => line.textContent);
    vi.advanceTimersByTime(5000);
    return lines;
  };
  const { rerender, unmount } = render(<Status>Loading</Status>);
  expect(said()).toEqual(['Loading']);
  rerender(<Status>Loading</Status>);
  expect(said()).toEqual([]);
  rerender(<Status>1 of 9</Status>);
  rerender(<Status>2 of 9</Status>);
  expect(said()).toEqual(['2 of 9']);
  rerender(<Status>3 of 9</Status>);
  unmount();
  expect(said()).toEqual([]);
});

/** `role="status"` and its like, unless they are silent. */
const LIVE = /<[a-z][^<]*?\s(role="(status|log)"|aria-live="(polite|assertive)")[^<]*?>/g;

it('makes no live region beside it: one that comes with its words isn’t read out', () => {
  const files = import.meta.glob<string>(['../../**/*.tsx', '!../../**/*.test.tsx'], {
    query: '?raw',
    import: 'default',
    eager: true,
  });
  const found = Object.entries(files).flatMap(([file, code]) =>
    [...code.matchAll(LIVE)]
      .filter(([tag]) => !tag.includes('aria-live="off"'))
      .map(([tag]) => `${file}: ${tag}`),
  );
  // Without this, a pattern that finds no files would let the next check pass.
  expect(Object.keys(files).length).toBeGreaterThan(500);
  expect(found).toEqual([]);
});
