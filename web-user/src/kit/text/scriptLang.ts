/** Scripts in which one language is written, or nearly so. Japanese has characters of the Chinese, too. */
const SCRIPTS: readonly [language: string, letters: RegExp, mark?: RegExp][] = [
  ['ja', /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu, /[\p{Script=Hiragana}]/u],
  ['zh', /\p{Script=Han}/gu],
  ['ko', /\p{Script=Hangul}/gu],
  ['th', /\p{Script=Thai}/gu],
  ['el', /\p{Script=Greek}/gu],
  ['he', /\p{Script=Hebrew}/gu],
];
const SAMPLE_LENGTH = 400;

/**
 * The language of a text as far as its script tells, for the `lang` of what users and agents write: a voice
 * for another language reads nothing, or noise. A few foreign words among others don't count.
 */
export function scriptLang(text: string): string | undefined {
  const sample = text.slice(0, SAMPLE_LENGTH);
  const count = (letters: RegExp) => sample.match(letters)?.length ?? 0;
  const half = count(/\p{Letter}/gu) / 2;
  const found = SCRIPTS.find(
    ([, letters, mark]) => count(letters) > half && (!mark || mark.test(sample)),
  );
  return found?.[0];
}
