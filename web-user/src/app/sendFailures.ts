import { ApiError, isApiErrorCode, NetworkError } from '@qd/core/api/errors.ts';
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

/** The same request may succeed when it is sent again. */
export function isTransientFailure(error: unknown): boolean {
  if (error instanceof ApiError) return error.status === 502 || error.status === 503;
  return error instanceof NetworkError;
}
