import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { noticeTexts } from './notices/index.ts';
import { translate } from '#kit/text/language.ts';

/** The service can't use the chosen model source at the moment. */
export function isSourceUnavailable(error: unknown): boolean {
  return (
    isApiErrorCode(error, 'INVALID_ARGUMENT') &&
    error.body?.details?.reason === 'source_unavailable'
  );
}

export function sourceUnavailableText(): string {
  return translate(noticeTexts.sourceUnavailable);
}
