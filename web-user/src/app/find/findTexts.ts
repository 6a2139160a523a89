/*
 * Wording for finding in a chat or a file, in Chinese and English; `satisfies` checks each entry
 * yet keeps the exact keys, so a misspelt one won't compile.
 */
import type { TextPair } from '@qd/core/text.ts';

export const findTexts = {
  find: { zh: '在对话中查找', en: 'Find in chat' },
  noResults: { zh: '无结果', en: 'No results' },
  findLoaded: { zh: '在已加载的对话中查找', en: 'Find in loaded messages' },
  noResultsLoaded: {
    zh: '已加载部分无结果，往上滚动可加载更早内容',
    en: 'No results in loaded messages. Scroll up to load earlier ones',
  },
  prev: { zh: '上一个', en: 'Previous' },
  next: { zh: '下一个', en: 'Next' },
  closeFind: { zh: '关闭查找', en: 'Close find' },
  findInFile: { zh: '在文件中查找', en: 'Find in file' },
} satisfies Record<string, TextPair>;
