import { expect, it } from 'vitest';
import {
  autoShowTaskSummary,
  closeTaskSummary,
  createTaskSummaries,
  dragTaskSummary,
  isTaskSummaryShown,
  noteTaskSummaryDone,
  taskSummaryBadge,
  toggleTaskSummary,
  toggleTaskSummaryCollapsed,
} from './taskSummaryState.ts';

function openSummary(stored: Record<string, string> = {}) {
  const storage = {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => void (stored[key] = value),
  };
  const summaries = createTaskSummaries(storage);
  return {
    stored,
    change: (change: Parameters<typeof summaries.change>[1]) => summaries.change('s1', change),
    isShown: () => isTaskSummaryShown(summaries.get('s1'), false),
    badge: (running: number) =>
      taskSummaryBadge(summaries.get('s1'), {
        isShown: isTaskSummaryShown(summaries.get('s1'), false),
        running,
        total: 2,
      }),
  };
}

it('shows itself once, for the first subagents, also after the page was loaded again', () => {
  const { change, isShown, stored } = openSummary();
  change(autoShowTaskSummary(0));
  expect(isShown()).toBe(false);
  change(autoShowTaskSummary(1));
  expect(isShown()).toBe(true);
  change(closeTaskSummary);
  change(autoShowTaskSummary(2));
  expect(isShown()).toBe(false);

  const again = openSummary(stored);
  again.change(autoShowTaskSummary(3));
  expect(again.isShown()).toBe(false);
  expect(openSummary({ 'qd.summary.s1': '{' }).isShown()).toBe(false);
});

it('tells of subagents that work or have ended, until the user has seen it', () => {
  const { change, badge } = openSummary();
  expect([badge(1), badge(0)]).toEqual(['run', 'ok']);
  change(toggleTaskSummary);
  expect(badge(1)).toBeUndefined();
  change(noteTaskSummaryDone(true, true));
  change(closeTaskSummary);
  change(noteTaskSummaryDone(true, false));
  expect(badge(0)).toBeUndefined();
  change(noteTaskSummaryDone(false, false));
  expect(badge(0)).toBe('ok');
});

it('makes room while the right panel is dragged over it, and stays away if that is left there', () => {
  const { change, isShown } = openSummary();
  change(toggleTaskSummary);
  change(toggleTaskSummaryCollapsed);
  const drag = (...widths: (number | undefined)[]) =>
    widths.map((width) => {
      change(dragTaskSummary(width, 1200));
      return isShown();
    });
  expect(drag(399, 400, 399, undefined)).toEqual([true, false, true, true]);
  expect(drag(400, undefined, 399, undefined)).toEqual([false, false, false, false]);
});
