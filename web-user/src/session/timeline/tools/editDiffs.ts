import type { ToolPayload } from '@qd/contracts/events.ts';
import { countedDiff, type CountedDiff } from '../diffCounts.ts';
import type { FileDiff } from '../rows/rowContexts.ts';
import { targetPath, toolKindOf } from './toolKind.ts';

export interface GroupFileDiff extends CountedDiff {
  /** The call that shows the counts: the last that edited the file. */
  lastToolId: string;
}

/** Which of the changed files a group of calls edited. */
export function editDiffsOfGroup(
  tools: readonly ToolPayload[],
  diffs: readonly FileDiff[],
): GroupFileDiff[] {
  if (diffs.length === 0) return [];

  const edited = new Map<string, GroupFileDiff>();
  for (const tool of tools) {
    const diff = toolKindOf(tool) === 'edit' && findDiff(targetPath(tool), diffs);
    if (!diff) continue;
    const counted = edited.get(diff.path) ?? countedDiff(diff);
    edited.set(diff.path, { ...counted, lastToolId: tool.tool_call_id });
  }
  return [...edited.values()];
}

/**
 * The service names files from the project's root, agents often from that of the machine. Of two
 * names that fit, the longer one is meant.
 */
function findDiff(target: string, diffs: readonly FileDiff[]): FileDiff | undefined {
  const path = `/${target.replace(/^\.\//, '')}`;
  return diffs
    .filter((diff) => path.endsWith(`/${diff.path}`))
    .toSorted((a, b) => b.path.length - a.path.length)[0];
}
