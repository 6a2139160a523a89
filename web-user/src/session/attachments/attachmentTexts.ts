import type { TextPair } from '@qd/core/text.ts';

export const attachmentTexts = {
  noImages: { zh: '当前 Agent 不支持图片', en: 'This agent doesn’t support images' },
  noFiles: { zh: '暂不支持文件附件', en: 'File attachments aren’t supported yet' },
  notAdded: { zh: '“{name}”未添加：{why}', en: '“{name}” not added: {why}' },
  notAddedAll: { zh: '{names}未添加：{why}', en: '{names} not added: {why}' },
  noFolders: {
    zh: '只能添加普通文件（不支持文件夹和符号链接）',
    en: 'Only regular files can be added (not folders or symbolic links)',
  },
  convertFirst: {
    zh: '这个格式在当前浏览器里转不成 JPEG，请先转成 JPEG 或 PNG 再添加',
    en: 'This browser can’t convert this format to JPEG. Convert it to JPEG or PNG first',
  },
  empty: { zh: '“{name}”是空文件', en: '“{name}” is empty' },
  imageTooLarge: {
    zh: '{name} 超过 5 MB，请选择较小的文件。',
    en: '{name} exceeds 5 MB. Choose a smaller file.',
  },
  fileTooLarge: {
    zh: '{name} 超过 25 MB，请选择较小的文件。',
    en: '{name} exceeds 25 MB. Choose a smaller file.',
  },
  tooMany: {
    zh: '{names}未添加：一次最多 {max} 个附件',
    en: '{names} not added: up to {max} attachments at a time',
  },
  messageTooLarge: {
    zh: '{names}未添加：附件合计不超过 100 MB',
    en: '{names} not added: attachments can total up to 100 MB',
  },
  cannotConvert: {
    zh: '此浏览器无法转换这张图片。请使用 JPEG 或 PNG。',
    en: 'This browser cannot convert this image. Use JPEG or PNG.',
  },
  uploadFailed: { zh: '上传失败', en: 'Upload failed' },
  nameSeparator: { zh: '、', en: ', ' },
  noticeSeparator: { zh: '；', en: '; ' },
} satisfies Record<string, TextPair>;
