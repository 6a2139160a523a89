/*
 * Lets a user look at, edit, reorder, withdraw or release the messages that wait for a session, or
 * steer with one at once. The handlers work on the queues that the agent also uses: they read the
 * list, build a new one and hand it over whole. Where a change affects what may be sent next, the
 * agent is told after the queue is up to date.
 */
import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { Agent } from '../agent/agent.ts';
import { isClosed } from '../agent/history.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { readText, requireText } from '../params.ts';
import type { SessionLog } from '../sessionLog.ts';

/** Shown as they are, beside a message that stays in the queue. */
const STEER_REFUSALS = {
  not_steerable: {
    zh: '现在还不能插话，这条消息会按排队发出',
    en: 'You can’t steer right now, so this message stays in the queue',
  },
  steer_unsupported: {
    zh: '这个 Agent 不支持插话，这条消息会按排队发出',
    en: 'This agent can’t steer, so this message stays in the queue',
  },
};

/** The messages that wait for their session. */
export const queueHandlers = (agent: Agent) => {
  const { queues } = agent;

  // Returns the very object from the list. Callers later look for it by identity in a second list,
  // so the queue must give out the same objects until it is changed.
  function findMessage(log: SessionLog, clientMsgId: string): QueuedMessage {
    const message = queues.list(log).find((item) => item.clientMsgId === clientMsgId);
    if (!message) throw new ServiceError('NOT_FOUND');
    return message;
  }

  /** Lets the messages go that the user held or the service held for the user. */
  function release(log: SessionLog, isWanted: (message: QueuedMessage) => boolean) {
    // A closed session can't go on, so its held messages stay held.
    if (isClosed(log)) throw new ServiceError('CONFLICT');
    // The hold is taken off by leaving out the state. With a and b both held and only a wanted, a
    // loses its state, b keeps it, and the order stays.
    const items = queues.list(log).map(({ state, ...message }) => ({
      ...message,
      ...(state && !isWanted(message) && { state }),
    }));
    queues.change(log, items);
    agent.goOn(log);
    // Read again, because the agent may have taken messages when it went on.
    return { items: queues.list(log) };
  }

  return {
    'session.ListQueuedMessages': (params, context) => ({
      items: queues.list(sessionOf(params, context)),
    }),

    'session.UpdateQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const message = findMessage(log, requireText(params, 'clientMsgId'));
      const { clientMsgId, attachments = [] } = message;
      // Such a call only starts or ends the wait for the editor; a text sent along with it is
      // ignored.
      if (typeof params.editing === 'boolean') {
        agent.waitForEditor(log, clientMsgId, params.editing);
        return message;
      }
      const text = readText(params, 'text') ?? '';
      // Files need no words.
      if (text.trim() === '' && attachments.length === 0) {
        throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'text' });
      }
      const changed = { ...message, text };
      queues.change(
        log,
        queues.list(log).map((item) => (item === message ? changed : item)),
      );
      // The wait ends after the new text is in the queue, so that the old text can't go out.
      agent.waitForEditor(log, clientMsgId, false);
      return changed;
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
      // The set drops ids that are named twice, which would otherwise put one message into the
      // queue twice.
      const ids = new Set(Array.isArray(params.client_msg_ids) ? params.client_msg_ids : []);
      const ordered = [...ids].flatMap((id) => items.find((item) => item.clientMsgId === id) ?? []);
      // The new order must name exactly what is queued. With a and b waiting, [a] finds too few
      // messages, and [a, b, x] finds two but has three ids. A message that came in meanwhile
      // gives a conflict too.
      if (ordered.length !== items.length || ids.size !== items.length) {
        throw new ServiceError('CONFLICT');
      }
      queues.change(log, ordered);
      return { items: queues.list(log) };
    },

    'session.SteerQueuedMessage'(params, context) {
      const log = sessionOf(params, context);
      const message = findMessage(log, requireText(params, 'clientMsgId'));
      // Refused before the queue is touched, so the message keeps its place. The reason tells an
      // agent that can't steer at all from one that can't right now.
      if (!agent.canSteer(log)) {
        const { supports_steer } = capabilitiesOf(log.session.harness);
        const reason = supports_steer ? 'not_steerable' : 'steer_unsupported';
        throw new ServiceError('CONFLICT', STEER_REFUSALS[reason], { reason });
      }
      // Taken out before it is sent, so that it isn't both queued and under way.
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
  } satisfies OperationHandlers;
};
