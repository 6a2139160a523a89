import { randomUUID } from 'node:crypto';
import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Agent } from '../agent/agent.ts';
import type { MessagePayload } from '../agent/events.ts';
import { backgroundSubagents, isStatus } from '../agent/history.ts';
import { canFork } from '../capabilities.ts';
import { requireChoice } from '../modelChoices.ts';
import {
  owns,
  projectOf,
  ServiceError,
  sessionOf,
  type CallContext,
  type OperationHandler,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { readFlag, readInteger, readText, requireText } from '../params.ts';
import { ensureWorkspace } from '../people.ts';
import { listSessions } from '../sessionList.ts';
import { defineTable } from '../state.ts';
import { execSiteOf } from './machines.ts';
import { refOf } from './modelSwitch.ts';
import { hasPlan } from './workspace.ts';

const MAX_TITLE_LENGTH = 80;

/** The archived chats that were paused, by their ids. */
const pausedOnes = defineTable<true>('paused before the archive');

/** What a fork takes over from its parent. */
const INHERITED_FIELDS = [
  'project_id',
  'standalone',
  'workspace_id',
  'harness',
  'model',
  'reasoning_effort',
  'credential_source',
  'subscription_provider',
  'source_ref',
  'permission_mode',
  'permission_cap',
  'exec_machine_id',
  'exec_device_id',
  'runner_machine_id',
  'tool_exec_site',
  'run_location',
] as const;

export const sessionHandlers = (agent: Agent) =>
  ({
    'session.GetSession': (params, context) => sessionOf(params, context).session,

    'session.ListSessions'(params, context) {
      const { project_id } = projectOf(params, context);
      return listSessions(ownSessions(context), {
        project_id,
        include_archived: readFlag(params, 'include_archived'),
        cursor: readText(params, 'page'),
        limit: readInteger(params, 'limit'),
      });
    },

    'session.ListRecentSessions': (params, context) =>
      listSessions(ownSessions(context), {
        workspace_id: readText(params, 'workspace_id'),
        project_id: readText(params, 'project_id'),
        per_project_limit: readInteger(params, 'per_project_limit'),
        pinned: readFlag(params, 'pinned'),
        standalone: readFlag(params, 'standalone'),
        state: readText(params, 'state'),
        updated_after: readText(params, 'updated_after'),
        include_archived: readFlag(params, 'include_archived'),
        q: readText(params, 'q'),
        cursor: readText(params, 'cursor'),
        limit: readInteger(params, 'limit'),
      }),

    'session.CreateSession'(params, context) {
      const harness = readText(params, 'harness') ?? 'claude_code';
      const model = readText(params, 'model');
      const machineId = readText(params, 'exec_machine_id');
      requireConsent(params);
      requirePlan(context);
      requireChoice(context, {
        harness,
        model,
        source: readText(params, 'credential_source'),
        provider: readText(params, 'subscription_provider'),
        ref: refOf(params),
      });
      const permission_mode = permissionModeIn(params);
      const run_location = readText(params, 'run_location') ?? 'cloud';
      const session = newSession(context, {
        ...placeOf(params, context),
        harness,
        model,
        reasoning_effort: readText(params, 'reasoning_effort'),
        credential_source: readText(params, 'credential_source'),
        subscription_provider: readText(params, 'subscription_provider'),
        source_ref: refOf(params),
        permission_mode,
        // The system's own question names it before a task starts on the user's computer.
        local_permission_mode: run_location === 'local' ? permission_mode : undefined,
        ultracode: readFlag(params, 'ultracode'),
        run_location,
        ...execSiteOf(context, machineId),
        client_request_id: context.idempotencyKey,
      });
      return { session_id: session.session_id };
    },

    'session.Fork'(params, context) {
      const { session: parent, events } = sessionOf(params, context);
      const replySeq = readInteger(params, 'up_to_seq');
      const reason = replySeq === undefined ? undefined : forkFault(parent);
      if (reason) throw new ServiceError('INVALID_ARGUMENT', undefined, { reason });
      const copied = replySeq === undefined ? [] : eventsUntil(events, replySeq);
      const session = newSession(
        context,
        {
          ...Object.fromEntries(INHERITED_FIELDS.map((name) => [name, parent[name]])),
          parent_session_id: parent.session_id,
          ...(replySeq !== undefined && {
            title: parent.title && `${parent.title} (${forksOf(parent, context).length + 2})`,
            title_pending: false,
            fork_point_seq: replySeq,
            fork_last_seq: copied.at(-1)?.seq,
          }),
        },
        copied,
      );
      return { session_id: session.session_id };
    },

    'session.Rename'(params, context) {
      const title = requireText(params, 'title').trim();
      if (title === '' || title.length > MAX_TITLE_LENGTH) {
        throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'title' });
      }
      sessionOf(params, context).update({ title, title_pending: false });
    },

    'session.Pin': change({ pinned: true }),
    'session.Unpin': change({ pinned: false }),

    'session.Archive'(params, context) {
      const log = sessionOf(params, context);
      agent.stopTurn(log);
      // What still works in the background would bring the chat back by itself.
      for (const { tool_call_id } of backgroundSubagents(log.events)) {
        agent.stopSubagent(log, tool_call_id);
      }
      agent.close(log);
      // Nothing ends what a paused one waits for.
      const { session_id, state } = log.session;
      if (state === 'paused') pausedOnes(context.state).set(session_id, true);
      log.update({ state: 'archived' });
    },

    'session.Restore'(params, context) {
      const log = sessionOf(params, context);
      const wasPaused = pausedOnes(context.state).delete(log.session.session_id);
      if (log.session.state === 'archived') log.update({ state: wasPaused ? 'paused' : 'idle' });
      if (!wasPaused) agent.goOn(log);
    },

    'session.Delete'(params, context) {
      const log = sessionOf(params, context);
      if (agent.isBusy(log)) throw new ServiceError('CONFLICT');
      agent.close(log);
      log.update({ state: 'deleted' });
    },
  }) satisfies OperationHandlers;

function permissionModeIn(params: Params): PermissionMode {
  return PERMISSION_MODES.find((mode) => mode === params.permission_mode) ?? 'ask';
}

/** Full access is given on purpose or not at all. */
export function requireConsent(params: Params): void {
  if (readText(params, 'permission_mode') !== 'full') return;
  if (readFlag(params, 'confirm_full_access')) return;
  throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'confirm_full_access' });
}

function forksOf({ session_id }: Session, context: CallContext): Session[] {
  return ownSessions(context).filter(
    (session) => session.parent_session_id === session_id && session.fork_point_seq !== undefined,
  );
}

function ownSessions(context: CallContext): Session[] {
  return [...context.state.sessions.values()]
    .map(({ session }) => session)
    .filter(({ workspace_id }) => owns(context, workspace_id));
}

function requirePlan(context: CallContext): void {
  const { sessionsNeedPlan } = context.state.settings;
  if (sessionsNeedPlan && !hasPlan(context)) throw new ServiceError('PLAN_REQUIRED');
}

function change(fields: Partial<Session>): OperationHandler<void> {
  return (params, context) => sessionOf(params, context).update(fields);
}

/** A session belongs to a project or stands by itself. */
export function placeOf(params: Params, context: Owner): Partial<Session> {
  if (readText(params, 'project_id') === undefined) {
    const { workspace_id } = ensureWorkspace(context.state, context.user);
    return { standalone: true, workspace_id };
  }
  const { project_id, workspace_id } = projectOf(params, context);
  return { project_id, workspace_id };
}

export function newSession(
  { state }: Pick<Owner, 'state'>,
  fields: Partial<Session>,
  events: readonly Omit<PersistedEvent, 'session_id'>[] = [],
): Session {
  const now = new Date(state.now()).toISOString();
  const session_id = `ses_${randomUUID()}`;
  const log = state.addSession(
    {
      session_id,
      state: 'idle',
      revision: 0,
      control_epoch: 1,
      title: '',
      title_pending: true,
      created_at: now,
      last_activity_at: now,
      last_seq: events.at(-1)?.seq ?? 0,
      control_side: 'cloud',
      ...fields,
    },
    events.map((event) => ({ ...event, session_id })),
  );
  // Tells the lists, which know nothing of it yet.
  log.update({});
  return log.session;
}

/** Why a chat can't be copied up to one of its replies. */
function forkFault({ fork_supported, control_side, harness }: Session): string | undefined {
  if (fork_supported === false || control_side === 'local') return 'fork_not_supported_local';
  return canFork(harness) ? undefined : 'capability_not_available';
}

/**
 * The chat up to the last reply of a completed turn, with the end of the turn, which is stored
 * behind it. A turn cut in the middle would look as if it still ran.
 */
function eventsUntil(events: readonly PersistedEvent[], replySeq: number): PersistedEvent[] {
  const end = events.find(
    (event) => event.seq > replySeq && isStatus(event) && event.payload.status === 'turn_completed',
  );
  const lastReply = events.findLast((event) => event.seq < (end?.seq ?? 0) && isReply(event));
  if (!end || lastReply?.seq !== replySeq) {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'fork_point_invalid' });
  }
  return events.filter((event) => event.seq <= end.seq);
}

/** An answer to the user, not one inside a tool call. */
function isReply({ type, payload, superseded_by_seq }: PersistedEvent): boolean {
  const { role, parent_tool_use_id } = payload as MessagePayload;
  return type === 'message' && role === 'assistant' && !parent_tool_use_id && !superseded_by_seq;
}
