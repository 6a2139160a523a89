import { formatMessage, type Language, type TextTemplate, type TextValues } from '@qd/core/text.ts';
import { useSyncExternalStore } from 'react';
import { currentLang, languageCode, subscribeLanguage } from './language.ts';

export type Translate = (pair: TextTemplate, values?: TextValues) => string;

// One function per language, so that a memo which depends on it is redone only after a change.
const TRANSLATORS: Record<Language, Translate> = {
  zh: (pair, values) => formatMessage(pair, 'zh', values),
  en: (pair, values) => formatMessage(pair, 'en', values),
};

/** Gives texts in the current language. The component follows its changes. */
export function useT(): Translate {
  return TRANSLATORS[useLang()];
}

export function useLang(): Language {
  return useSyncExternalStore(subscribeLanguage, currentLang);
}

export function useLanguageCode(): string {
  return useSyncExternalStore(subscribeLanguage, languageCode);
}
