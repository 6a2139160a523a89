/*
 * Holds the texts of the tray, its plus menu and screenshots in Chinese and English. Callers pass
 * a pair to the translator, along with values for the names in braces. Such a name must be the
 * same in both languages and in the call, as with `name` in `attached` or `pct` in `uploadingAt`.
 */
import type { TextPair } from '@qd/core/text.ts';

/**
 * `satisfies` checks that each entry is a pair, yet keeps the exact keys, so a mistyped key fails
 * to compile. The sizes and counts in `limits` and `imagesOnly` are plain words, not taken from
 * the constants that enforce them, and have to be changed along with those.
 */
export const trayTexts = {
  toSend: { zh: '待发送的附件', en: 'Attachments to send' },
  attached: { zh: '已添加 {name}', en: '{name} attached' },
  converting: { zh: '正在转换为 JPEG', en: 'Converting to JPEG' },
  incomplete: { zh: '上传未完成', en: 'Upload incomplete' },
  converted: { zh: '已从 {fmt} 转换', en: 'Converted from {fmt}' },
  localReference: { zh: '本机引用', en: 'Local reference' },
  retry: { zh: '重试上传 {name}', en: 'Retry uploading {name}' },
  remove: { zh: '移除 {name}', en: 'Remove {name}' },
  retryFirst: { zh: '文件未上传，重试后再发送。', en: 'Retry this upload before sending.' },
  copying: { zh: '正在复制到授权目录', en: 'Copying to an allowed folder' },
  uploadingAt: { zh: '上传中 {pct}%', en: 'Uploading {pct}%' },
  uploading: { zh: '上传中…', en: 'Uploading…' },

  // The plus menu
  choose: { zh: '选择附件', en: 'Choose attachments' },
  add: { zh: '添加文件或图片', en: 'Add files or images' },
  upload: { zh: '上传文件或图片', en: 'Upload files or images' },
  otherWays: {
    zh: '也可以把文件拖到输入框，或直接粘贴截图',
    en: 'Or drag files onto the box, or paste a screenshot',
  },
  limits: {
    zh: '任意类型，单个 ≤ 25 MB（图片 ≤ 5 MB）；合计最多 10 个、≤ 100 MB',
    en: 'Any type, up to 25 MB each (images up to 5 MB); up to 10 files, 100 MB in total',
  },
  imagesOnly: {
    zh: '只能添加图片（PNG、JPEG、WebP、GIF，单张 ≤ 5 MB）：{why}',
    en: 'Images only (PNG, JPEG, WebP, GIF, up to 5 MB each): {why}',
  },
  exceptImages: { zh: '{base}；图片：{why}', en: '{base}. Images: {why}' },
  screenshot: { zh: '截取屏幕', en: 'Take a screenshot' },
  noScreenshot: { zh: '这个浏览器不能截取屏幕', en: 'This browser can’t take screenshots' },
  screenshotFailed: { zh: '截取屏幕失败，请重试', en: 'Couldn’t take the screenshot. Try again' },
  screenshotName: { zh: '截屏 {date} {time}', en: 'Screenshot {date} at {time}' },
} satisfies Record<string, TextPair>;
