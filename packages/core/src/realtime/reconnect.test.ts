import { describe, expect, it } from 'vitest';
import { backoffStepDelay, parseRetryAfterMs } from './reconnect.ts';

describe('backoffStepDelay', () => {
  it.each([
    { attempt: 0, random: 0, delayMs: 500, why: 'jitter takes off half a step at most' },
    { attempt: 2, random: 0.5, delayMs: 5000, why: 'the middle of the jitter is the step itself' },
    { attempt: 9, random: 0, delayMs: 15_000, why: 'the last step repeats' },
    { attempt: 4, random: 0.9, delayMs: 30_000, why: 'the cap holds after the jitter' },
  ])('attempt $attempt waits $delayMs ms: $why', ({ attempt, random, delayMs }) => {
    expect(backoffStepDelay(attempt, random, 1, 30_000)).toBe(delayMs);
  });
});

describe('parseRetryAfterMs', () => {
  it.each([
    ['{"retry_after_ms":0}', 0],
    ['{"retry_after_ms":45000}', 30_000],
    ['{"retry_after_ms":1.5}', undefined],
    ['{"retry_after_ms":-1}', undefined],
    ['[5000]', undefined],
    ['null', undefined],
    ['going away', undefined],
    ['', undefined],
  ])('%s → %s', (reason, delayMs) => {
    expect(parseRetryAfterMs(reason)).toBe(delayMs);
  });
});
