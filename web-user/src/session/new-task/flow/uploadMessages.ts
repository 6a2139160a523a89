import type { Attachment } from '@qd/contracts/events.ts';
import type { StagedFile } from '#app/heldThreads.ts';
import type { FirstMessage, PendingNewTask } from '#app/shell/index.ts';
import { rememberUrl } from '../../timeline/index.ts';

type Upload = (file: File) => Promise<Attachment>;

/**
 * Uploads what goes with a task's messages. Without its files the first one isn't sent at all, so
 * their failure is passed on; later ones go without those that fail.
 */
export async function uploadMessages(
  { staged, followUps = [] }: Pick<PendingNewTask, 'staged' | 'followUps'>,
  upload: Upload,
): Promise<Pick<FirstMessage, 'attachments' | 'followUps'>> {
  const attachments: Attachment[] = [];
  for (const item of staged) attachments.push(await uploadStaged(item, upload));

  const later = [];
  for (const { text, clientMsgId, staged: files } of followUps) {
    const sent = await uploadWhatWorks(files, upload);
    if (text || sent.length > 0) later.push({ text, clientMsgId, attachments: sent });
  }
  return { attachments, followUps: later };
}

async function uploadWhatWorks(
  files: readonly StagedFile[],
  upload: Upload,
): Promise<readonly Attachment[]> {
  const sent: Attachment[] = [];
  for (const item of files) {
    try {
      sent.push(await uploadStaged(item, upload));
    } catch (error) {
      console.warn('补发消息的附件上传失败，只发文字', error);
    }
  }
  return sent;
}

async function uploadStaged({ file, previewUrl }: StagedFile, upload: Upload): Promise<Attachment> {
  const attachment = await upload(file);
  if (!previewUrl) return attachment;
  // The session's page shows the picture from here until it has its own.
  if (attachment.ref) rememberUrl(attachment.ref, previewUrl);
  return { ...attachment, previewUrl };
}
