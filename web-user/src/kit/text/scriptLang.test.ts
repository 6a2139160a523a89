/*
 * Pins the majority rule: 7 Chinese characters outweigh the 6 letters of README, but 4 among 19
 * letters don't.
 */
import { expect, it } from 'vitest';
import { scriptLang } from './scriptLang.ts';

it.each([
  ['把价格表放到 README 里', 'zh'],
  ['価格表をREADMEに追加して', 'ja'],
  ['가격표를 추가해 줘', 'ko'],
  ['Rename 茶铺网店 to tea shop', undefined],
  ['Añade la lista de precios', undefined],
  ['1 + 1 = 2', undefined],
])('takes “%s” for %s', (text, language) => {
  expect(scriptLang(text)).toBe(language);
});
