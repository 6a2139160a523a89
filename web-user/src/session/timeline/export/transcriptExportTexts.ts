import type { TextTemplate } from '@qd/core/text.ts';

/** Markdown lines of an exported transcript. */
export const transcriptExportTexts = {
  you: { zh: '**你**：{text}', en: '**You**: {text}' },
  changesStat: { zh: '### 改动 (+{add} −{del})', en: '### Changes (+{add} −{del})' },
  changesFiles: {
    zh: '### 改动 ({n} 个文件)',
    en: '### Changes ({n} files)',
  },
} satisfies Record<string, TextTemplate>;
