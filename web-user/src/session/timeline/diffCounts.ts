import { diffLineCounts, type LineCounts } from '#app/sessions/index.ts';
import type { FileDiff } from './rows/rowContexts.ts';

export interface CountedDiff extends LineCounts {
  diff: FileDiff;
}

export function countedDiff(diff: FileDiff): CountedDiff {
  const { added, removed } = diffLineCounts(diff.patch);
  return { diff, add: added, del: removed };
}

export function sumCounts(counts: readonly LineCounts[]): LineCounts {
  const sum = { add: 0, del: 0 };
  for (const { add, del } of counts) {
    sum.add += add;
    sum.del += del;
  }
  return sum;
}
