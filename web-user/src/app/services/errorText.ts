import { errorText } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { currentLang } from '#kit/text/language.ts';

/** What the user reads of any failure, in the current language. */
export function uiErrorText(error: unknown): string {
  return errorText(error, currentLang());
}

export function errorTextPair(error: unknown): TextPair {
  return { zh: errorText(error, 'zh'), en: errorText(error, 'en') };
}
