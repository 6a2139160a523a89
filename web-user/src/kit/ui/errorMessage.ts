import { errorCodeMetaOf, errorText } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { currentLang, translate } from '../text/language.ts';

const errorTexts = {
  opFailed: {
    zh: '操作失败，请稍后重试',
    en: 'Something went wrong. Try again later.',
  },
} satisfies Record<string, TextPair>;

/** The text of an error or of the service's error body, in the current language where it has one. */
export function errorMessage(error: unknown): string {
  return messageOf(error) || hintOf(error) || String(error);
}

/** As `errorMessage`, with a general sentence for a failure that says nothing of itself. */
export function failureText(error: unknown): string {
  return messageOf(error) || translate(errorTexts.opFailed);
}

function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message && errorText(error, currentLang());
  if (typeof error !== 'object' || error === null || !('message' in error)) return '';
  return typeof error.message === 'string' ? error.message : '';
}

function hintOf(error: unknown): string | undefined {
  if (typeof error !== 'object' || error === null || !('code' in error)) return undefined;
  return typeof error.code === 'string' ? errorCodeMetaOf(error.code)?.hint : undefined;
}
