import { expect, it } from 'vitest';
import { countryCode, preferredLanguages } from './locale.ts';

it.each([
  [{ LANG: 'zh_CN.UTF-8' }, ['zh-CN'], 'CN'],
  [{ LANGUAGE: 'zh_TW:en', LANG: 'de_DE.UTF-8' }, ['zh-TW', 'en', 'de-DE'], 'DE'],
  [{ LC_ALL: 'en_GB@euro', LANG: 'zh_CN' }, ['en-GB'], 'GB'],
  [{ LANG: 'ca' }, ['ca'], ''],
])('reads %o', (env, languages, country) => {
  expect(preferredLanguages(env)).toEqual(languages);
  expect(countryCode(env)).toBe(country);
});
