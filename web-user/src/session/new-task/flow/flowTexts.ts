import type { TextPair } from '@qd/core/text.ts';

export const flowTexts = {
  notSent: { zh: '未发送：{why}', en: 'Not sent: {why}' },
  uploadFailed: {
    zh: '会话已创建，但附件上传失败：{msg}。请点附件上的重试后再发送',
    en: 'The chat was created, but attachments failed to upload: {msg}. Click retry on the attachment, then send again',
  },
  filesOnly: { zh: '处理附件', en: 'Review attachments' },
} satisfies Record<string, TextPair>;
