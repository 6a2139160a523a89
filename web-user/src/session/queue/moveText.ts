import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { QueueOpResult } from './queueActions.ts';
import type { QueueOperations } from './queuedMessages.ts';

export interface TextMoverOptions {
  find: (clientMsgId: string) => QueuedMessage | undefined;
  withdraw: QueueOperations['withdraw'];
  /** Of several windows that move the same message, one hears `true`. */
  claim: (clientMsgId: string) => Promise<boolean>;
}

/** Takes messages out of the queue for their texts, each once, however often the user asks. */
export function createTextMover({
  find,
  withdraw,
  claim,
}: TextMoverOptions): QueueOperations['moveText'] {
  /** They may have left the queue although the answer got lost. */
  const wanted = new Map<string, QueuedMessage>();
  const underWay = new Map<string, Promise<QueueOpResult>>();

  async function move(
    clientMsgId: string,
    take: (text: string) => Promise<void>,
  ): Promise<QueueOpResult> {
    const message = find(clientMsgId) ?? wanted.get(clientMsgId);
    if (!message) return { ok: true };
    wanted.set(clientMsgId, message);
    const result = await withdraw(clientMsgId);
    if (result.ok || result.gone) wanted.delete(clientMsgId);
    if (result.ok && (await claim(clientMsgId))) await take(message.text ?? '');
    return result;
  }

  return (clientMsgId, take) => {
    const moving =
      underWay.get(clientMsgId) ??
      move(clientMsgId, take).finally(() => underWay.delete(clientMsgId));
    underWay.set(clientMsgId, moving);
    return moving;
  };
}
