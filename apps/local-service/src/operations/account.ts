/*
 * Answers the calls about the user's own account: reading it, renaming it and wiping its data. The
 * agent and the handler that deletes a project are passed in, so the wipe runs projects through
 * that handler and chats through the agent, and clears secrets and environments itself.
 */
import { randomUUID } from 'node:crypto';
import type { Agent } from '../agent/agent.ts';
import {
  owns,
  type CallContext,
  type OperationHandler,
  type OperationHandlers,
} from '../operation.ts';
import { invalid, requireText } from '../params.ts';
import { ensureWorkspace } from '../people.ts';
import { secrets } from './secrets.ts';
import { environments } from './workspace.ts';

export interface AccountOptions {
  agent: Pick<Agent, 'stopTurn' | 'close'>;
  deleteProject: OperationHandler<void>;
}

const MAX_NAME_LENGTH = 64;
/** Sent by whoever means it, in every language. */
const DELETE_PHRASE = '删除我的工作台数据';

export const accountHandlers = ({ agent, deleteProject }: AccountOptions) =>
  ({
    'account.GetMe'(_params, { state, user }) {
      ensureWorkspace(state, user);
      return user;
    },

    'account.UpdateProfile'(params, { state, user }) {
      // Trimmed before both checks, so a name of spaces alone is refused and outer spaces don't
      // count towards the 64.
      const display_name = requireText(params, 'display_name').trim();
      if (!display_name || display_name.length > MAX_NAME_LENGTH) throw invalid('display_name');
      const changed = { ...user, display_name };
      state.users.set(user.user_id, changed);
      return changed;
    },

    /** The account itself stays, with its plan and its balance. */
    async 'account.DeleteKelvaneData'(params, context) {
      const { state, user } = context;
      // Both confirmations are checked before anything is touched.
      if (requireText(params, 'user_id') !== user.user_id) throw invalid('user_id');
      if (requireText(params, 'confirm') !== DELETE_PHRASE) throw invalid('confirm');

      const { workspace_id } = ensureWorkspace(state, user);
      for (const project of state.projects.values()) {
        if (project.workspace_id !== workspace_id) continue;
        // One project at a time. If one fails, the error ends the call: earlier projects stay
        // deleted, while chats, secrets and environments are still there.
        await deleteProject({ project_id: project.project_id }, context);
      }
      deleteChats(agent, context);
      for (const { secret_id, scope_id } of secrets(state).values()) {
        if (scope_id === workspace_id) secrets(state).delete(secret_id);
      }
      environments(state).delete(workspace_id);
      return { operation_id: `op_${randomUUID()}` };
    },
  }) satisfies OperationHandlers;

function deleteChats(agent: AccountOptions['agent'], context: CallContext): void {
  for (const log of context.state.sessions.values()) {
    if (log.session.state === 'deleted' || !owns(context, log.session.workspace_id)) continue;
    agent.stopTurn(log);
    agent.close(log);
    // The log stays in the table with this state, which `sessionOf` treats as missing. The turn is
    // stopped and the agent closed before that.
    log.update({ state: 'deleted' });
  }
}
