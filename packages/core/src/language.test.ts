/*
 * Checks how a system's list of preferences and a stored choice each turn into a language.
 */
import { expect, it } from 'vitest';
import { languageFromPref, languageFromSystem } from './language.ts';

// Blank and non-text entries are skipped, so ` ZH_cn ` counts as the first; `zhx` lacks the
// separator or end required after `zh`.
it.each([
  { languages: ['zh-TW', 'en'], language: 'zh' },
  { languages: ['', ' ', 7, ' ZH_cn '], language: 'zh' },
  { languages: ['zh'], language: 'zh' },
  { languages: ['en-US', 'zh-CN'], language: 'en' },
  { languages: ['zhx'], language: 'en' },
  { languages: [], language: 'en' },
  { languages: undefined, language: 'en' },
])('a system that prefers $languages gets $language', ({ languages, language }) => {
  expect(languageFromSystem(languages)).toBe(language);
});

// `zh-CN` is neither a current nor a hidden choice, so it counts as none.
it.each([
  { choice: 'zh', language: 'zh' },
  { choice: 'zh-TW', language: 'en' },
  { choice: 'ja', language: 'en' },
  { choice: 'zh-CN', language: undefined },
  { choice: null, language: undefined },
])('the stored choice $choice means $language', ({ choice, language }) => {
  expect(languageFromPref(choice)).toBe(language);
});
