import type { TextPair } from '@qd/core/text.ts';

export const paneCommandTexts = {
  copiedMd: { zh: '已复制为 Markdown', en: 'Copied as Markdown' },
  copyFailed: {
    zh: '复制失败，请手动选择复制',
    en: 'Couldn’t copy. Select the text and copy it manually',
  },
} satisfies Record<string, TextPair>;
