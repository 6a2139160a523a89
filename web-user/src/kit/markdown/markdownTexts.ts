/*
 * Pairs Chinese and English phrases whose braces mark slots for values.
 */
import type { TextPair } from '@qd/core/text.ts';

export const markdownTexts = {
  enlarge: { zh: '{image}（点击放大）', en: '{image} (click to enlarge)' },
  openPath: { zh: '打开 {path}', en: 'Open {path}' },
} satisfies Record<string, TextPair>;
