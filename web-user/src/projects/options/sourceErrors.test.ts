import { toApiError } from '@qd/core/api/errors.ts';
import { expect, it } from 'vitest';
import { addFolderErrorText, pullErrorText } from './sourceErrors.ts';

it.each([
  ['INTERNAL: Too old [reason=helper_outdated]', /^The app on this computer is out of date/],
  ['CONFLICT: Known [reason=folder_is_project_root]', /^Already in this project/],
  ['NOT_FOUND: No root [reason=project_root_unknown]', /^This computer can’t find/],
  ['FOLDER_NOT_ALLOWED: Home [reason=too_broad]', /^Can’t add this folder\./],
  ['INVALID: Home [reason=too_broad]', /^This folder is too broad/],
  ['INTERNAL: The disk is full [reason=disk_full]', /^Couldn’t add the folder: The disk is full$/],
])('says why a folder can’t be added: %s', (message, words) => {
  expect(addFolderErrorText(new Error(message)).en).toMatch(words);
});

it.each([
  ['dirty_worktree', /^There are uncommitted changes/],
  ['not_fast_forward', /diverged/],
  ['other', /^Busy$/],
])('says why a repository can’t be pulled: %s', (reason, words) => {
  const refusal = toApiError(409, { code: 'CONFLICT', message: 'Busy', details: { reason } });
  expect(pullErrorText(refusal).en).toMatch(words);
});
