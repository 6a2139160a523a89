import { ApiError, isApiErrorCode, NetworkError } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '../text/language.ts';

const SOURCE_UNAVAILABLE: TextPair = {
  zh: '这个来源当前不可用，请换一个来源或模型',
  en: 'This source isn’t available right now. Try another source or model',
};

/** The service can't use the chosen model source at the moment. */
export function isSourceUnavailable(error: unknown): boolean {
  return (
    isApiErrorCode(error, 'INVALID_ARGUMENT') &&
    error.body?.details?.reason === 'source_unavailable'
  );
}

export function sourceUnavailableText(): string {
  return translate(SOURCE_UNAVAILABLE);
}

/** The same request may succeed when it is sent again. */
export function isTransientFailure(error: unknown): boolean {
  if (error instanceof ApiError) return error.status === 502 || error.status === 503;
  return error instanceof NetworkError;
}
