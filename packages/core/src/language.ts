import type { Language } from './text.ts';

/** Where "prefs" keeps the language that the user chose. The desktop app's host follows it too. */
export const LANG_PREF_KEY = 'qd.lang';

/** Languages of earlier versions that a stored choice may still name. Each means English now. */
const HIDDEN_LANGUAGES = ['zh-TW', 'ja', 'ko', 'es', 'fr', 'de', 'pt', 'ru'] as const;

/** What a stored choice stands for; undefined when it is none. */
export function languageFromPref(choice: unknown): Language | undefined {
  if (choice === 'zh' || choice === 'en') return choice;
  return HIDDEN_LANGUAGES.some((hidden) => hidden === choice) ? 'en' : undefined;
}

/** The language for a system that prefers these. Only its first preference counts. */
export function languageFromSystem(languages: readonly unknown[] | undefined): Language {
  const first = languages?.find(
    (language): language is string => typeof language === 'string' && language.trim() !== '',
  );
  return first !== undefined && /^zh(?:[-_]|$)/i.test(first.trim()) ? 'zh' : 'en';
}

/** For dates and numbers. */
export function localeOf(language: string): 'zh-CN' | 'en-US' {
  return language === 'zh' ? 'zh-CN' : 'en-US';
}
