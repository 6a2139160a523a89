/*
 * Turns session calls into calls on the agent that the caller hands in. Each handler finds the
 * session's log first or after reading its own fields, and the agent does the work. Sending and
 * editing share one reader for the message, so both refuse the same ids and empty messages.
 * Sending can also change the session's model, which happens before the agent gets the message.
 */
import type { Agent, Delivery, UserMessage } from '../agent/agent.ts';
import { SCHEDULE_ID_PREFIX } from '../agent/schedules.ts';
import { ServiceError, sessionOf, type OperationHandlers, type Params } from '../operation.ts';
import { readInteger, readText, requireText } from '../params.ts';
import { readAttachments } from './attachments.ts';

/** Messages to a session's agent, and what stops it. */
export const messageHandlers = (agent: Agent) =>
  ({
    'session.SendMessage'(params, context) {
      const log = sessionOf(params, context);
      const message = readMessage(params);
      const epoch = readInteger(params, 'control_epoch');
      // A session without an epoch is compared with the caller's own, so it passes. A call with 3
      // against a session at 4 is stale.
      if (epoch !== undefined && epoch !== (log.session.control_epoch ?? epoch)) {
        throw new ServiceError('STALE_EPOCH');
      }
      const choice = readModelChoice(params);
      // The message has been read by now, so a refused one leaves the model as it was.
      if (Object.keys(choice).length > 0) log.update(choice);
      return agent.send(log, message, readText(params, 'delivery') as Delivery | undefined);
    },

    'session.EditMessage'(params, context) {
      const seq = readInteger(params, 'seq');
      if (seq === undefined)
        throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'seq' });
      agent.edit(sessionOf(params, context), seq, readMessage(params));
      return {};
    },

    'session.StopTurn'(params, context) {
      agent.stopTurn(sessionOf(params, context));
    },

    'session.StopSubagent'(params, context) {
      agent.stopSubagent(sessionOf(params, context), requireText(params, 'tool_call_id'));
    },
  }) satisfies OperationHandlers;

/** Ids that the service alone gives, to messages that it sends in the user's place. */
const OWN_ID_PREFIXES = ['qd_auto_resume_', 'qd_timer_', SCHEDULE_ID_PREFIX, 'spawn-note:'];

function readMessage(params: Params): UserMessage {
  const clientMsgId = requireText(params, 'clientMsgId');
  // A resumed task gets its `qd_auto_resume_` id by calling the agent directly, so this check
  // doesn't stop it.
  if (OWN_ID_PREFIXES.some((prefix) => clientMsgId.startsWith(prefix))) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'clientMsgId' });
  }
  const text = readText(params, 'text') ?? '';
  const attachments = readAttachments(params);
  // Blank text passes when there is an attachment, and is then kept untrimmed.
  if (text.trim() === '' && attachments.length === 0) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'text' });
  }
  return { clientMsgId, text, ...(attachments.length > 0 && { attachments }) };
}

/** The message may come with another choice of model, which the session keeps. */
function readModelChoice(params: Params): Record<string, string> {
  const names = ['model', 'reasoning_effort', 'credential_source', 'subscription_provider'];
  return Object.fromEntries(
    names.flatMap((name) => {
      // Missing and empty values are left out, so they don't overwrite what the session has.
      const value = readText(params, name);
      return value ? [[name, value]] : [];
    }),
  );
}
