import type { Attachment } from '@qd/contracts/events.ts';
import type { MessageDelivery } from '@qd/contracts/messages.ts';
import type { StagedFile } from '#app/tasks/index.ts';

/** How many messages may wait in a session's queue. */
export const MAX_QUEUED = 10;

/** What a composer hands its page. Each list is there only when it holds something. */
export interface ComposerMessage {
  /** Without blanks around it. Empty when attachments go alone. */
  text: string;
  attachments?: readonly Attachment[];
  /** Files of a task that has no session yet to upload them to. */
  staged?: readonly StagedFile[];
  /** Set while a turn runs. */
  delivery?: MessageDelivery;
}

/** What becomes of a message while a turn runs. */
export interface DeliveryChoice {
  /** What Enter does. With Ctrl or ⌘ it does the other. */
  value: MessageDelivery;
  steerSupported: boolean;
  /** Why the agent can't be steered. */
  steerReason?: string;
  queueFull: boolean;
}
