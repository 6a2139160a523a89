import type { RowOf } from '../../timeline/index.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { plainTextOf } from '#kit/markdown/index.ts';
import { answerTextBefore, isEditableUserRow } from '../../timeline/index.ts';

// What the commands of a chat act on. Found in its rows, since the page draws only those in view.

/** The latest answer that ended a turn, as plain text. Empty without one. */
export function lastReplyText(rows: readonly TimelineRow[]): string {
  for (let index = rows.length - 1; index >= 0; index -= 1) {
    const row = rows[index];
    const text = row?.kind === 'result' ? plainTextOf(answerTextBefore(rows, row.key, index)) : '';
    if (text) return text;
  }
  return '';
}

/** The user's latest message, if it can be edited. Never an older one in its place. */
export function lastEditableUserRow(rows: readonly TimelineRow[]): RowOf<'user'> | undefined {
  const last = rows.findLast((row) => row.kind === 'user' && !row.autoResume);
  return last?.kind === 'user' && isEditableUserRow(last) ? last : undefined;
}

/** The head of the latest run that has steps. */
export function lastRunLog(rows: readonly TimelineRow[]): RowOf<'runHead'> | undefined {
  const last = rows.findLast((row) => row.kind === 'runHead' && row.process.length > 0);
  return last?.kind === 'runHead' ? last : undefined;
}
