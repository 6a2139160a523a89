import type { Attachment } from '@qd/contracts/events.ts';

/** A task's first message on its way from the page that created the session to the session's own. */
export interface FirstMessage {
  text: string;
  /** When the user pressed send. */
  sentAt?: number;
  attachments?: readonly Attachment[];
  clientMsgId?: string;
  /** What the user wrote while the session was being created. */
  followUps?: readonly Pick<FirstMessage, 'text' | 'attachments' | 'clientMsgId'>[];
}

/** The message as it is stored: without empty parts, and without anything else. */
export function firstMessageRecord({
  text,
  sentAt,
  attachments,
  clientMsgId,
  followUps,
}: FirstMessage): FirstMessage {
  return {
    text,
    ...(sentAt !== undefined && { sentAt }),
    ...(attachments?.length && { attachments }),
    ...(clientMsgId && { clientMsgId }),
    ...(followUps?.length && { followUps }),
  };
}
