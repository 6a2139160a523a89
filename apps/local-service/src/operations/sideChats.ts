import type { SendSideChatMessageRequest } from '@qd/contracts/sideChat.ts';
import type { SideChats } from '../agent/sideChats.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { ServiceError, sessionOf, type OperationHandlers, type Params } from '../operation.ts';
import { readFlag, requireText } from '../params.ts';
import { environments } from './workspace.ts';

/** The chats beside sessions. Their answers come as user events. */
export const sideChatHandlers = (sideChats: SideChats) =>
  ({
    'session.OpenSideChat'(params, context) {
      const log = sessionOf(params, context);
      const { workspace_id = '', control_side, harness } = log.session;
      if (control_side === 'local' || !capabilitiesOf(harness).supports_side_chat) {
        throw new ServiceError('CONFLICT', undefined, { reason: 'side_chat_unsupported' });
      }
      if (environments(context.state).get(workspace_id)?.state !== 'running') {
        throw new ServiceError('ENV_NOT_READY');
      }
      return sideChats.open(log, context.user.user_id, requireText(params, 'client_ref'));
    },

    'session.GetSideChat': (params, { user }) => sideChats.get(chatIdOf(params), user.user_id),

    'session.SendSideChatMessage': (params, { user }) =>
      sideChats.send(readMessage(params), user.user_id),

    'session.StopSideChat': (params, { user }) =>
      sideChats.stop(chatIdOf(params), requireText(params, 'turn_id'), user.user_id),

    'session.CloseSideChat': (params, { user }) => sideChats.close(chatIdOf(params), user.user_id),
  }) satisfies OperationHandlers;

function chatIdOf(params: Params): string {
  return requireText(params, 'side_chat_id');
}

function readMessage(params: Params): SendSideChatMessageRequest {
  const { history = [] } = params;
  if (!Array.isArray(history) || !history.every(isHistoryEntry)) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'history' });
  }
  return {
    side_chat_id: chatIdOf(params),
    client_msg_id: requireText(params, 'client_msg_id'),
    text: requireText(params, 'text'),
    history,
    retry: readFlag(params, 'retry'),
  };
}

type HistoryEntry = NonNullable<SendSideChatMessageRequest['history']>[number];

function isHistoryEntry(value: unknown): value is HistoryEntry {
  const { role, text } = (value ?? {}) as Partial<HistoryEntry>;
  return (role === 'user' || role === 'assistant') && typeof text === 'string';
}
