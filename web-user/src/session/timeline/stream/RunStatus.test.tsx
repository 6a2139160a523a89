import type { ErrorRow, RunHeadRow } from '@qd/core/timeline/rows.ts';
import { render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { RunStatus, type RunStatusProps } from './RunStatus.tsx';

const head = (runId: string, fields: Partial<RunHeadRow> = {}) =>
  ({ kind: 'runHead', runId, approvals: [], process: [], ...fields }) as unknown as RunHeadRow;
const error = { kind: 'error', key: 'e', text: 'No credit' } as ErrorRow;

beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** What is heard of a chat that changes in these steps. After each comes a pause, or the next `atOnce`. */
function heard(steps: (Partial<RunStatusProps> & { atOnce?: true })[]): string[] {
  const said: string[] = [];
  const props = {
    head: undefined,
    isLive: ({ end }: RunHeadRow) => !end,
    error: undefined,
    madeAt: undefined,
  };
  const { rerender } = render(<RunStatus {...props} />);
  for (const { atOnce, ...step } of steps) {
    rerender(<RunStatus {...props} {...step} />);
    if (atOnce) continue;
    vi.advanceTimersByTime(2000);
    said.push(...[...document.querySelectorAll('.announced p')].map((line) => line.textContent));
    vi.advanceTimersByTime(5000);
  }
  return said;
}

it('tells how the run stands, but nothing of runs that had ended before', () => {
  const isAtRest = () => false;
  expect(
    heard([
      { head: head('0', { end: 'done' }) },
      { head: head('1') },
      { head: head('1', { approvals: [{ resolved: false }] }) },
      { head: head('1') },
      // The session rests already, and nobody knows yet how the run has ended.
      { head: head('1'), isLive: isAtRest },
      { head: head('1', { end: 'fail' }), isLive: isAtRest, error },
    ]),
  ).toEqual(['Working', 'Waiting for you', 'Working', 'Failed: No credit']);
});

it('makes one sentence of a turn’s end and the queued message that begins the next', () => {
  expect(
    heard([
      { head: head('1') },
      { head: head('1', { end: 'fail' }), atOnce: true },
      { head: head('1', { end: 'fail' }), error, atOnce: true },
      { head: head('2') },
    ]),
  ).toEqual(['Working', 'Failed: No credit · Working']);
});

it('tells once how the first run of a new chat ended, though its page came later', () => {
  const madeAt = new Date().toISOString();
  const ended = { head: head('new', { end: 'done' }), madeAt };
  expect(heard([ended])).toEqual(['Done']);
  expect(heard([ended])).toEqual([]);
});

it('says one “Done” for all messages of a queue that empties', () => {
  expect(
    heard([
      { head: head('1') },
      { head: head('1', { end: 'done' }), atOnce: true },
      { head: head('2'), atOnce: true },
      { head: head('2', { end: 'done' }), atOnce: true },
      { head: head('3'), atOnce: true },
      { head: head('3', { end: 'done' }) },
    ]),
  ).toEqual(['Working', 'Done']);
});
