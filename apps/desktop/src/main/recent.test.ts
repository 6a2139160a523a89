/*
 * Pins isRecent to a now of 10 000 and a span of 5 000, so that the results don't hang on the
 * clock.
 */
import { expect, it } from 'vitest';
import { isRecent } from './recent.ts';

// The span itself is excluded: 10 000 - 5 000 is not less than 5 000.
it.each([
  { at: undefined, recent: false, why: 'it has never been' },
  { at: 9_000, recent: true, why: 'it was a second ago' },
  { at: 5_000, recent: false, why: 'the time is up' },
  { at: 10_001, recent: false, why: 'the clock was set back since' },
])('takes $at for recent: $recent, since $why', ({ at, recent }) => {
  expect(isRecent(at, 5_000, 10_000)).toBe(recent);
});
