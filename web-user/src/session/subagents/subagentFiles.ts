import type { SubagentFile } from '@qd/core/domain/subagents/subagents.ts';

/** The lines that were changed in all of the files; undefined when none of them tells. */
export function subagentFileTotals(
  files: readonly SubagentFile[],
): { add: number; del: number } | undefined {
  if (files.every(({ add, del }) => add === undefined && del === undefined)) return undefined;
  return {
    add: files.reduce((sum, { add = 0 }) => sum + add, 0),
    del: files.reduce((sum, { del = 0 }) => sum + del, 0),
  };
}

/** The last one that changed the file. The session's paths are relative, theirs may be whole. */
export function subagentForFile<View extends { files: readonly SubagentFile[] }>(
  views: readonly View[],
  path: string,
): View | undefined {
  return views.findLast(({ files }) =>
    files.some((file) => file.path === path || isWholePathOf(file.path, path)),
  );
}

function isWholePathOf(whole: string, path: string): boolean {
  return whole.startsWith('/') && whole.endsWith(`/${path}`);
}
