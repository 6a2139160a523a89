import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import { projectSourcesTexts as texts } from './sourcesTexts.ts';
import { folderTexts } from '../folderTexts.ts';

export function pullErrorText(error: unknown): TextPair {
  if (isApiErrorCode(error, 'CONFLICT')) {
    const reason = refusalReason(error);
    if (reason === 'dirty_worktree') return texts.pullDirty;
    if (reason === 'not_fast_forward') return texts.pullDiverged;
  }
  return isApiErrorCode(error, 'ENV_NOT_READY') ? texts.pullNotReady : errorTextPair(error);
}

const FOLDER_ERRORS: readonly [pattern: RegExp, text: TextPair][] = [
  [/helper_outdated/, texts.folderOutdated],
  [/folder_exists|folder_is_project_root/, texts.folderTaken],
  [/project_root_unknown/, texts.folderRootUnknown],
  [/^FOLDER_NOT_ALLOWED/, texts.folderNotAllowed],
  [/^FOLDER_UNREADABLE/, folderTexts.unreadable],
  [/reason=too_broad/, folderTexts.tooBroad],
];

/**
 * Why a folder of this computer couldn't be added. The host's errors reach the page as text alone,
 * such as `INTERNAL: The disk is full [reason=disk_full]`.
 */
export function addFolderErrorText(error: unknown): TextPair {
  const message = error instanceof Error ? error.message : String(error);
  const known = FOLDER_ERRORS.find(([pattern]) => pattern.test(message));
  if (known) return known[1];
  const words = message.replace(/^[A-Z_]+:\s*/, '').replace(/\s*\[reason=[^\]]*\]$/, '');
  return formatPair(texts.folderFailed, { error: words });
}
