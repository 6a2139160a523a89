import type { TextPair } from '@qd/core/text.ts';
import type { PatchLine } from '#kit/code-view/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';

export const changeKindTexts = {
  added: { zh: '新增', en: 'Added' },
  modified: { zh: '修改', en: 'Modified' },
  deleted: { zh: '删除', en: 'Deleted' },
} satisfies Record<string, TextPair>;

/** Which of a session's changes can be looked at, as its list of changes offers them. */
export const CHANGE_SCOPES = [
  ['all', commonWords.all],
  ['last_turn', { zh: '最近一轮', en: 'Last turn' }],
] as const satisfies readonly (readonly [string, TextPair])[];

/** The lines of a unified diff. One without hunk headers is read by how its lines begin. */
export function diffLines(patch: string | undefined): PatchLine[] {
  if (!patch) return [];
  const lines = patch.replace(/\n$/, '').split('\n');
  if (!lines.some(isHunkHeader)) {
    return lines.map((text) => ({ kind: FILE_HEADER.test(text) ? 'meta' : changeOf(text), text }));
  }

  let inHunk = false;
  return lines.map((text) => {
    if (text.startsWith('diff ')) inHunk = false;
    if (!isHunkHeader(text)) {
      return { kind: inHunk && !text.startsWith('\\') ? changeOf(text) : 'meta', text };
    }
    inHunk = true;
    return { kind: 'hunk', text };
  });
}

const FILE_HEADER = /^(\+\+\+|---|diff |index )/;

function isHunkHeader(text: string): boolean {
  return text.startsWith('@@');
}

function changeOf(text: string): 'add' | 'del' | 'ctx' {
  if (text.startsWith('+')) return 'add';
  return text.startsWith('-') ? 'del' : 'ctx';
}

export function diffLineCounts(patch: string | undefined): { added: number; removed: number } {
  const lines = diffLines(patch);
  return {
    added: lines.filter(({ kind }) => kind === 'add').length,
    removed: lines.filter(({ kind }) => kind === 'del').length,
  };
}

/** Later work has changed the same lines again. */
export function isOverwritten({
  overwritten_by = [],
}: {
  overwritten_by?: readonly string[];
}): boolean {
  return overwritten_by.length > 0;
}

/** The changes themselves where they were loaded, else the bare paths. */
export function changedFiles<Change extends { path: string }>(
  changes: readonly Change[] | undefined,
  paths: readonly string[],
): readonly (Change | { path: string })[] {
  return changes ?? paths.map((path) => ({ path }));
}
