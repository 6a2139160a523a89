import type { Attachment } from './events.ts';

/** What a user's message may choose for itself and the messages after it. */
export interface MessageOptions {
  model?: string;
  reasoning_effort?: string;
  credential_source?: string;
  subscription_provider?: string;
}

/** What to do with a message while a turn runs: interrupt it, or wait for its end. */
export type MessageDelivery = 'steer' | 'queue';

export interface ClientMessage extends MessageOptions {
  session_id: string;
  /** The sender's own name for the message; the stored message carries it too. */
  clientMsgId: string;
  text?: string;
  attachments?: Attachment[];
  /** What the sender believes; the service refuses the message when the session has moved on. */
  control_epoch?: number;
  delivery?: MessageDelivery;
}

export interface SendMessageResponse {
  delivery?: string;
  /** The message waits in the session's queue and is not stored yet. */
  queued?: boolean;
  /** `awaiting_plan` when the message waits for the user to have the paid plan. */
  delivery_state?: string;
  gate?: unknown;
}
