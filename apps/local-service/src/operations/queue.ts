import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { Agent } from '../agent/agent.ts';
import { ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { requireText } from '../params.ts';
import type { SessionLog } from '../sessionLog.ts';

/** The messages that wait for their session. */
export const queueHandlers = (agent: Agent): OperationHandlers => {
  const { queues } = agent;

  function findMessage(log: SessionLog, clientMsgId: string): QueuedMessage {
    const message = queues.list(log).find((item) => item.clientMsgId === clientMsgId);
    if (!message) throw new ServiceError('NOT_FOUND');
    return message;
  }

  /** Lets the messages go that the user held or the service held for the user. */
  function release(log: SessionLog, isWanted: (message: QueuedMessage) => boolean) {
    const items = queues.list(log).map(({ state, ...message }) => ({
      ...message,
      ...(state && !isWanted(message) && { state }),
    }));
    queues.change(log, items);
    agent.goOn(log);
    return { items: queues.list(log) };
  }

  return {
    'session.ListQueuedMessages': (params, context) => ({
      items: queues.list(sessionOf(params, context)),
    }),

    'session.UpdateQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const { clientMsgId } = findMessage(log, requireText(params, 'clientMsgId'));
      const text = requireText(params, 'text');
      queues.change(
        log,
        queues
          .list(log)
          .map((item) => (item.clientMsgId === clientMsgId ? { ...item, text } : item)),
      );
      return findMessage(log, clientMsgId);
    },

    'session.WithdrawQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const message = findMessage(log, requireText(params, 'clientMsgId'));
      queues.change(
        log,
        queues.list(log).filter((item) => item !== message),
      );
    },

    'session.ReorderQueuedMessages'(params, context) {
      const log = sessionOf(params, context);
      const items = queues.list(log);
      const ids = new Set(Array.isArray(params.client_msg_ids) ? params.client_msg_ids : []);
      const ordered = [...ids].flatMap((id) => items.find((item) => item.clientMsgId === id) ?? []);
      if (ordered.length !== items.length || ids.size !== items.length) {
        throw new ServiceError('CONFLICT');
      }
      queues.change(log, ordered);
      return { items: queues.list(log) };
    },

    'session.SteerQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const message = findMessage(log, requireText(params, 'clientMsgId'));
      if (!agent.canSteer(log)) {
        throw new ServiceError('CONFLICT', undefined, { reason: 'not_steerable' });
      }
      queues.change(
        log,
        queues.list(log).filter((item) => item !== message),
      );
      agent.send(log, message, 'steer');
      return { items: queues.list(log) };
    },

    'session.ResumeQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const { clientMsgId } = findMessage(log, requireText(params, 'clientMsgId'));
      return release(log, (item) => item.clientMsgId === clientMsgId);
    },

    'session.ResumeQueuedMessages': (params, context) =>
      release(sessionOf(params, context), () => true),
  };
};
