import type { Attachment } from '@qd/contracts/events.ts';
import type { TaskMessage } from '#app/tasks/index.ts';
import { attachmentKind } from '../attachmentLimits.ts';

/** The files of a message that has no session yet, as if they had been sent. */
export function stagedAttachmentRows({
  clientMsgId,
  staged,
}: Pick<TaskMessage, 'clientMsgId' | 'staged'>): Attachment[] {
  return staged.map(({ file, previewUrl }, index) => ({
    ref: `${clientMsgId}-${index}`,
    kind: attachmentKind(file),
    name: file.name,
    size: file.size,
    content_type: file.type,
    ...(previewUrl && { previewUrl }),
  }));
}
