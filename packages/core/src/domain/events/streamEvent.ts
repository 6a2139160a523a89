import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { MessagePayload, ThinkingPayload } from './sessionEvent.ts';

/** An event of a running session that the service never stores. Its payload may be missing. */
export type StreamEvent =
  | { type: 'message'; payload?: MessageUpdate }
  | { type: 'thinking'; payload?: ThinkingUpdate }
  | { type: 'status'; payload?: { status?: string; queue?: MessageQueue } };

export interface MessageUpdate extends MessagePayload, TextUpdate {}

export interface ThinkingUpdate extends ThinkingPayload, TextUpdate {
  /** The thought is complete; this update carries no text. */
  ended?: boolean;
}

interface TextUpdate {
  turn?: number;
  text?: string;
  /** The text continues the one before; otherwise it replaces it. */
  delta?: boolean;
}

/** The user's messages that wait for the running turn to end. */
export interface MessageQueue {
  items?: QueuedMessage[];
}

/** What a message streams under: its id, or its turn and role as long as it has none. */
export function answerKey({ message_id: messageId, turn, role }: MessageUpdate): string {
  return messageId || `turn-${turn ?? 0}-${role}`;
}

/** What has streamed of an answer. */
export interface StreamedAnswer {
  readonly text: string;
  /** The tool call of the subagent that writes it. */
  readonly parent?: string;
}

export interface StreamedThought extends StreamedAnswer {
  /** Epoch milliseconds. */
  readonly startedAt?: number;
  readonly ended?: true;
  readonly durationMs?: number;
  readonly summaryOnly?: boolean;
}

/** An answer after one more update. */
export function grownAnswer(
  before: StreamedAnswer | undefined,
  update: MessageUpdate,
): StreamedAnswer {
  return {
    text: streamedText(before?.text, update),
    parent: update.parent_tool_use_id || before?.parent,
  };
}

/** A thought after one more update. */
export function grownThought<Thought extends StreamedThought>(
  before: Thought,
  update: ThinkingUpdate,
): Thought {
  if (update.ended) {
    return { ...before, ended: true, durationMs: update.duration_ms ?? before.durationMs };
  }
  return {
    ...before,
    text: streamedText(before.text, update),
    summaryOnly: update.summary_only ?? before.summaryOnly,
    parent: update.parent_tool_use_id || before.parent,
  };
}

function streamedText(before = '', { text, delta }: TextUpdate): string {
  return (delta ? before : '') + (text ?? '');
}
