// Files that were sent with messages, to look at beside the chat.

export { attachmentAddress, isSessionAttachment } from './attachmentAddress.ts';
export { AttachmentPreview } from './AttachmentPreview.tsx';
