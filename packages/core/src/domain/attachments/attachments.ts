import { lookUp } from '../../lookUp.ts';
import { formatPair, type Language, type TextPair } from '../../text.ts';

/** How many attachments one message may carry. */
export const MESSAGE_MAX_ATTACHMENTS = 10;

const NOT_UPLOADED_MSG: TextPair = {
  zh: '附件没有上传完整，请重新上传',
  en: 'The attachment didn’t finish uploading. Upload it again',
};
const NEEDS_UPGRADE_MSG: TextPair = {
  zh: '云主机需要升级后才能发送文件',
  en: 'Your cloud server needs an upgrade to send files',
};

/** Why the service refused an attachment, by its reason code. */
const attachmentErrorTexts: Readonly<Record<string, TextPair>> = {
  images_not_supported: { zh: '当前 Agent 不支持图片', en: 'This agent doesn’t support images' },
  image_download_failed: {
    zh: '图片读取失败，请重新上传',
    en: 'Couldn’t read the image. Upload it again',
  },
  attachment_download_failed: {
    zh: '文件没能下载到云主机，请重新上传',
    en: 'Couldn’t download the file to the cloud server. Upload it again',
  },
  attachment_needs_desktop: {
    zh: '本机执行的任务请在桌面客户端里添加文件',
    en: 'For tasks running on this computer, add files in the desktop app',
  },
  attachment_too_large: {
    zh: '附件超过大小上限（图片 5 MB、文件 25 MB，可生成总览图时视频 500 MB）',
    en: 'Attachment is over the size limit (images 5 MB, files 25 MB, videos 500 MB when an overview image can be generated)',
  },
  too_many_attachments: formatPair(
    { zh: '一条消息最多 {max} 个附件', en: 'Up to {max} attachments per message' },
    { max: MESSAGE_MAX_ATTACHMENTS },
  ),
  attachments_too_large: { zh: '附件合计不超过 100 MB', en: 'Attachments can total up to 100 MB' },
  attachment_not_uploaded: NOT_UPLOADED_MSG,
  attachment_size_mismatch: NOT_UPLOADED_MSG,
};

/** The text of a refused attachment; nothing when the reason is about something else. */
export function attachmentErrorMsg(
  reason: unknown,
  details?: { capability?: unknown },
): TextPair | undefined {
  if (reason === 'capability_not_available') {
    return details?.capability === 'supports_file_attachments' ? NEEDS_UPGRADE_MSG : undefined;
  }
  return lookUp(attachmentErrorTexts, reason);
}

export function attachmentErrorText(
  reason: unknown,
  details?: { capability?: unknown },
  language: Language = 'zh',
): string | undefined {
  return attachmentErrorMsg(reason, details)?.[language];
}
