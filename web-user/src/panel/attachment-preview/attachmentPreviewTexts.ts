/*
 * Wording for the attachment preview in Chinese and English, for its waiting, failed, unsupported,
 * binary and shortened states. The 1 MiB in `largeNote` is plain text and has to match the
 * decoder's limit.
 */
import type { TextPair } from '@qd/core/text.ts';

export const attachmentPreviewTexts = {
  loading: { zh: '正在读取附件…', en: 'Loading attachment…' },
  fallback: {
    zh: '暂时无法在侧栏预览，已改为下载',
    en: 'Can’t preview here right now, so it was downloaded instead',
  },
  fallbackHint: {
    zh: '没有开始下载时，点右上角的「下载」。',
    en: 'If the download didn’t start, use Download at the top right.',
  },
  unsupported: { zh: '这种文件暂不支持预览', en: 'This file type can’t be previewed' },
  binary: { zh: '二进制文件，暂不支持预览', en: 'Binary file — preview isn’t supported' },
  largeNote: { zh: '文件较大，只显示前 1 MiB。', en: 'Large file. Showing the first 1 MiB.' },
} satisfies Record<string, TextPair>;
