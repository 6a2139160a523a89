import { ApiError } from '@qd/core/api/errors.ts';
import { knownHelperErrorText, parseHelperError } from '#app/helperErrors.ts';
import { errorMessage } from '#kit/ui/index.ts';

/** The user declined in the host's own question. That is no failure to tell of. */
export function isCancelledError(error: unknown): boolean {
  const { code, raw } = parseHelperError(error);
  return code === 'CANCELLED' || /^CANCELLED\b/.test(raw);
}

/** What the user reads of a failure of the service or of this computer's program. */
export function libraryErrorText(error: unknown): string {
  if (error instanceof ApiError) return errorMessage(error);
  const info = parseHelperError(error);
  return knownHelperErrorText(info) ?? ((info.code && info.text) || errorMessage(error));
}
