/*
 * Holds the Chinese and English texts for sent attachments, in which {name} marks the place of the
 * attachment's name.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * The check by satisfies keeps the exact keys in the type, so a misspelled key fails to compile
 * where it is used.
 */
export const sentTexts = {
  previewImage: { zh: '预览图片 {name}', en: 'Preview image {name}' },
  imageFailed: { zh: '图片暂时无法加载', en: 'Image can’t be loaded right now' },
  localFile: { zh: '本机文件', en: 'Local file' },
  download: { zh: '下载文件 {name}', en: 'Download file {name}' },
  previewFile: { zh: '预览文件 {name}', en: 'Preview file {name}' },
  downloadFailed: { zh: '暂时无法下载，点击重试', en: 'Can’t download right now. Click to retry' },
  images: { zh: '图片附件', en: 'Image attachments' },
  files: { zh: '文件附件', en: 'File attachments' },
  notes: { zh: '批注附件', en: 'Annotation attachments' },
  imagePreview: { zh: '图片预览 {name}', en: 'Image preview {name}' },
  closePreview: { zh: '关闭预览', en: 'Close preview' },
  file: { zh: '文件', en: 'File' },
} satisfies Record<string, TextPair>;
