import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';

// A session may have thousands of runs, and most of them never change again.
const keysByHead = new WeakMap<RunHeadRow, ReadonlySet<string>>();

/** Whether a row folds away under a run's head. */
export function isProcessRow(head: RunHeadRow, { key }: Pick<TimelineRow, 'key'>): boolean {
  let keys = keysByHead.get(head);
  if (!keys) {
    keys = new Set(head.process);
    keysByHead.set(head, keys);
  }
  return keys.has(key);
}
