import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { useRunFold } from './useRunFold.ts';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const step: TimelineRow = { key: 't', kind: 'thinking', turnId: '1', messageId: 't', text: '' };
const answer = { key: 'a', kind: 'answerChunk', turnId: '1' } as TimelineRow;

function runHead(fields: Partial<RunHeadRow>): RunHeadRow {
  return {
    key: 'h',
    kind: 'runHead',
    turnId: '1',
    runId: 'run',
    process: ['t'],
    approvals: [],
    ...fields,
  };
}

function foldOf(fields: Partial<RunHeadRow>) {
  const rowsOf = (change: Partial<RunHeadRow>) => [runHead(change), step, answer];
  const { result, rerender } = renderHook((rows: readonly TimelineRow[]) => useRunFold(rows), {
    initialProps: rowsOf(fields),
  });
  return {
    change: (change: Partial<RunHeadRow>) => rerender(rowsOf(change)),
    toggle: (change: Partial<RunHeadRow>) => act(() => result.current.fold.toggle(runHead(change))),
    isOpen: () => result.current.rows.includes(step),
  };
}

it.each<{ run: Partial<RunHeadRow>; open: boolean }>([
  { run: { end: 'done' }, open: false },
  { run: { end: 'steer' }, open: false },
  { run: { end: 'stop' }, open: true },
  { run: { end: 'done', forceOpen: true }, open: true },
  { run: { end: 'done', approvals: [{ resolved: false }] }, open: true },
])('a run from history with $run shows its steps: $open', ({ run, open }) => {
  expect(foldOf(run).isOpen()).toBe(open);
});

it('shows the steps of a run for a moment after its end', () => {
  const fold = foldOf({});
  fold.change({ end: 'done' });
  act(() => void vi.advanceTimersByTime(400));
  fold.change({ end: 'done', lastAt: 'later' });
  expect(fold.isOpen()).toBe(true);
  act(() => void vi.advanceTimersByTime(100));
  expect(fold.isOpen()).toBe(false);
});

it('leaves a run open that has the focus when it ends', () => {
  const row = document.body.appendChild(document.createElement('button'));
  row.dataset.key = 't';
  row.focus();
  const fold = foldOf({});
  fold.change({ end: 'done' });
  act(() => void vi.advanceTimersByTime(500));
  expect(fold.isOpen()).toBe(true);
  row.remove();
});

it('leaves the choice to the user, except while the run waits for them', () => {
  const fold = foldOf({ end: 'done' });
  fold.toggle({ end: 'done' });
  expect(fold.isOpen()).toBe(true);

  const waiting = { approvals: [{ resolved: false }] };
  fold.change(waiting);
  fold.toggle(waiting);
  fold.change({ end: 'done' });
  expect(fold.isOpen()).toBe(true);
  fold.toggle({ end: 'done' });
  expect(fold.isOpen()).toBe(false);
});
