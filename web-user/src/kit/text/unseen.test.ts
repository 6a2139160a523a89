/*
 * Checks which signs markUnseen replaces with their code point, and which it leaves because they
 * form an emoji or a line end.
 */
import { expect, it } from 'vitest';
import { markUnseen } from './unseen.ts';

it.each([
  ['echo \u202E# ; rm x #\u2069', 'echo ‹U+202E›# ; rm x #‹U+2069›', 'turns the direction'],
  ['ann\u200B@tea.example\u00AD', 'ann‹U+200B›@tea.example‹U+00AD›', 'takes no room'],
  ['a\u2028b\rc\u001B[8m\u{E0041}', 'a‹U+2028›b‹U+000D›c‹U+001B›[8m‹U+E0041›', 'a screen obeys'],
  ['id\uFE0F 1\uFE0F', 'id‹U+FE0F› 1‹U+FE0F›', 'belongs to no emoji'],
])('%j shows as %j: the sign %s', (text, marked) => {
  expect(markUnseen(text)).toBe(marked);
});

it('leaves lines, blanks and emoji as they are', () => {
  // The joiners and variation selectors in these emoji would be marked if they stood alone.
  const text = 'a\tb\r\nc\n\u3000中文 😀 ❤️ 1️⃣ 👩🏽‍🚀 👨‍👩‍👧 🏳️‍🌈 🇨🇳 שלום';
  expect(markUnseen(text)).toBe(text);
});
