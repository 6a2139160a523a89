import type { Attachment } from '@qd/contracts/events.ts';
import type { MessageDelivery, MessageOptions } from '@qd/contracts/messages.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { SendResult } from '@qd/core/realtime/outbox.ts';
import { sendFailureMsg } from '@qd/core/realtime/outboxItem.ts';
import { isSourceUnavailable, sourceUnavailableText } from '#app/sendFailures.ts';
import { randomUuid } from '#app/platform/auth/deviceId.ts';
import { translate } from '#kit/text/language.ts';
import type { ConversationParts } from './board.ts';
import { conversationTexts } from './conversationTexts.ts';

export interface SendOptions extends MessageOptions {
  /** A new one when absent. */
  clientMsgId?: string;
  /** When the user sent it, in epoch milliseconds, if that was earlier. */
  startedAt?: number;
}

export interface SentMessage {
  ok: boolean;
  clientMsgId: string;
  delivery?: string;
  /** The message waits in the session's queue. */
  queued: boolean;
  /** In the current language. */
  error?: string;
}

export interface MessageOperations {
  /** These three never reject. A failure also shows on the message, from where it can be retried. */
  send: (
    text: string,
    attachments?: readonly Attachment[],
    options?: SendOptions,
  ) => Promise<SentMessage>;
  append: (
    text: string,
    attachments: readonly Attachment[],
    delivery: MessageDelivery | undefined,
    options?: SendOptions,
  ) => Promise<SentMessage>;
  /** `latest` counts when the message failed for its model source. Nothing happens without a message. */
  retry: (clientMsgId: string, latest?: MessageOptions | null) => Promise<SentMessage | undefined>;
  /** Replaces a message, and with it all that followed. Fails when the service refuses. */
  editMessage: (seq: number, text: string, attachments?: readonly Attachment[]) => Promise<void>;
}

export function createMessageOperations(
  { app, sessionId, board }: ConversationParts,
  reloadSession: () => Promise<void>,
): MessageOperations {
  const { api, outbox, realtime } = app;
  /** The messages whose model source could not be used. */
  const sourceFailures = new Set<string>();
  /** The ids of edits that the service has not confirmed, by what they say. */
  const editIds = new Map<string, string>();

  async function deliver(
    message: { clientMsgId: string; text: string; attachments?: Attachment[]; startedAt?: number },
    post: () => Promise<SendResult>,
  ): Promise<SentMessage> {
    const { clientMsgId } = message;
    board.dispatch([{ type: 'send', ...message }]);
    const result = await post();
    if (!result.ok) return fail(clientMsgId, result.error);

    const { delivery, queued, deliveryState } = result;
    sourceFailures.delete(clientMsgId);
    board.dispatch([
      queued
        ? { type: 'unsend', clientMsgId }
        : {
            type: 'sendResult',
            clientMsgId,
            status: 'sent',
            awaitingPlan: deliveryState === 'awaiting_plan',
          },
    ]);
    void realtime.resync(sessionId);
    return { ok: true, clientMsgId, delivery, queued };
  }

  function fail(clientMsgId: string, error: unknown): SentMessage {
    if (isApiErrorCode(error, 'STALE_EPOCH')) {
      const text = translate(conversationTexts.controlChanged);
      board.fail('send', { text, error });
      void reloadSession();
    }
    const isSourceFailure = isSourceUnavailable(error);
    if (isSourceFailure) sourceFailures.add(clientMsgId);
    const text = isSourceFailure ? sourceUnavailableText() : translate(sendFailureMsg(error));
    board.dispatch([{ type: 'sendResult', clientMsgId, status: 'failed', error: text }]);
    return { ok: false, clientMsgId, queued: false, error: text };
  }

  const append: MessageOperations['append'] = (text, attachments, delivery, options = {}) => {
    const { clientMsgId = randomUuid(), startedAt } = options;
    board.rememberAttachments(clientMsgId, attachments);
    return deliver({ clientMsgId, text, attachments: [...attachments], startedAt }, () =>
      outbox.send(sessionId, clientMsgId, text, {
        attachments,
        delivery,
        opts: pickSendOptions(options),
      }),
    );
  };

  return {
    send: (text, attachments = [], options) => append(text, attachments, undefined, options),
    append,

    async retry(clientMsgId, latest) {
      const item = outbox.list(sessionId).find((held) => held.clientMsgId === clientMsgId);
      if (!item) return undefined;
      // Null drops the choice that can't be used, and leaves the next one to the session.
      const opts =
        latest && sourceFailures.has(clientMsgId) ? (pickSendOptions(latest) ?? null) : undefined;
      const message = { clientMsgId, text: item.text, attachments: board.attachmentsOf(item) };
      return deliver(message, () => outbox.retry(sessionId, clientMsgId, opts));
    },

    async editMessage(seq, text, attachments = []) {
      const files = attachments.map(({ previewUrl: _preview, ...attachment }) => attachment);
      // The same edit may have arrived although its answer got lost. It goes out under the same id.
      const edit = JSON.stringify([seq, text, files.map(({ ref }) => ref)]);
      const clientMsgId = editIds.get(edit) ?? randomUuid();
      editIds.set(edit, clientMsgId);
      const body = { session_id: sessionId, seq, clientMsgId, text };
      await api.call(
        'session.EditMessage',
        files.length > 0 ? { ...body, attachments: files } : body,
        { idempotencyKey: clientMsgId },
      );
      editIds.delete(edit);
      void realtime.resync(sessionId);
    },
  };
}

/** What a message chooses for itself; nothing when it leaves everything as it is. */
function pickSendOptions(options: MessageOptions): MessageOptions | undefined {
  const { model, reasoning_effort, credential_source, subscription_provider } = options;
  const picked = { model, reasoning_effort, credential_source, subscription_provider };
  const present = Object.entries(picked).filter(([, value]) => value !== undefined);
  return present.length > 0 ? Object.fromEntries(present) : undefined;
}
