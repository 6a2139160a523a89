import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { SessionLog } from '../sessionLog.ts';
import { defineTable, type ServiceState } from '../state.ts';

/** The queue of each session, by its id. */
export const queuedMessages = defineTable<readonly QueuedMessage[]>('queued messages');

/** The messages that wait for their session. Each change tells the session's clients. */
export interface Queues {
  list: (log: SessionLog) => readonly QueuedMessage[];
  change: (log: SessionLog, items: readonly QueuedMessage[]) => void;
  /** The first message that needn’t wait for the user. */
  next: (log: SessionLog) => QueuedMessage | undefined;
}

export function createQueues(state: ServiceState): Queues {
  const queues = queuedMessages(state);

  function list({ session }: SessionLog): readonly QueuedMessage[] {
    return queues.get(session.session_id) ?? [];
  }

  function change(log: SessionLog, messages: readonly QueuedMessage[]): void {
    const items = messages.map((message, index) => ({ ...message, position: index + 1 }));
    queues.set(log.session.session_id, items);
    log.broadcast('status', { status: 'queue_changed', queue: { items } });
    log.update({}, 'changes');
  }

  function next(log: SessionLog): QueuedMessage | undefined {
    return list(log).find((message) => message.state !== 'paused');
  }

  return { list, change, next };
}

export function withoutMessage(
  items: readonly QueuedMessage[],
  clientMsgId: string,
): QueuedMessage[] {
  return items.filter((item) => item.clientMsgId !== clientMsgId);
}
