// Files and pictures of messages: added, uploaded, sent, and shown with what was sent.

export { useComposerAnnotations } from './annotations/useComposerAnnotations.tsx';
export type { AttachmentSettings } from './attachmentSettings.ts';
export type { ReadyAttachments } from './pending/createAttachmentList.ts';
export { ImageLightbox } from './sent/ImageLightbox.tsx';
export { MessageAttachments } from './sent/MessageAttachments.tsx';
export { stagedAttachmentRows } from './sent/stagedAttachmentRows.ts';
export { systemDialogClosed } from './tray/systemDialog.ts';
export { uploadAttachment } from './upload/uploadAttachment.ts';
export { useAttachmentUpload } from './upload/useAttachmentUpload.ts';
export {
  useAttachments,
  type AttachmentProps,
  type ComposerAttachments,
} from './useAttachments.tsx';
