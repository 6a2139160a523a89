import type { Session } from '@qd/contracts/session.ts';
import type { NoteRegroupResponse } from '@qd/contracts/sidebar.ts';
import type { StatusPayload } from '../agent/events.ts';
import { projectOf, ServiceError, sessionOf, type OperationHandlers } from '../operation.ts';
import { readInteger, requireText } from '../params.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import { execSiteOf, machineOfFolder } from './machines.ts';

type Regroup = Extract<StatusPayload, { status: 'session_regrouped' }>['regroup'];

const NO_PROJECT = 'none';
const BUSY_STATES: ReadonlySet<string> = new Set([
  'queued',
  'starting',
  'running',
  'waiting',
  'remote',
]);
const UNREADY_STATES: ReadonlySet<string> = new Set(['creating', 'failed', 'deleted']);

/** Chats that change their place: for good, or only in the lists. */
export const sessionMoveHandlers = {
  'session.MoveToProject'(params, context): Session {
    const log = sessionOf(params, context);
    const project = projectOf(params, context);
    const { project_id, state = '' } = project;
    if (!log.session.standalone) {
      throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'not_standalone' });
    }
    const family = familyOf(log, context.state);
    const isBusy = family.some(({ session }) => BUSY_STATES.has(session.state));
    if (isBusy || UNREADY_STATES.has(state)) throw new ServiceError('CONFLICT');
    const execSite = execSiteOf(context, machineOfFolder(project, context));

    note(log, {
      kind: 'moved_run',
      from_group: NO_PROJECT,
      to_group: project_id,
      run_project_id: project_id,
    });
    for (const member of family) {
      // Ends its link to a computer, which would go on in the old folder.
      member.update(execSiteOf(context));
      member.update({ project_id, standalone: false, ...execSite });
    }
    return log.session;
  },

  'session.NoteRegroup'(params, context): NoteRegroupResponse {
    const log = sessionOf(params, context);
    const { project_id: run_project_id = NO_PROJECT } = log.session;
    const to_group = requireText(params, 'to_group');
    const undo_of_seq = readInteger(params, 'undo_of_seq');
    const seq = note(log, {
      kind: kindOf(to_group, run_project_id),
      from_group: requireText(params, 'from_group'),
      to_group,
      run_project_id,
      ...(undo_of_seq !== undefined && { undo_of_seq }),
    });
    return { seq };
  },
} satisfies OperationHandlers;

/** Stores the note without bringing the chat to the top of the lists: nobody said anything. */
function note(log: SessionLog, regroup: Regroup): number {
  const { last_activity_at } = log.session;
  const { seq } = log.append('status', { status: 'session_regrouped', regroup });
  log.update({ last_activity_at }, 'changes');
  return seq;
}

function kindOf(toGroup: string, ownProject: string): Regroup['kind'] {
  if (toGroup === NO_PROJECT) return 'to_recent';
  return toGroup === ownProject ? 'returned' : 'filed';
}

/** The chat and those that its agent started, with theirs. */
function familyOf(log: SessionLog, { sessions }: ServiceState): SessionLog[] {
  const family = [log];
  // Grows while it is walked through.
  for (const parent of family) {
    for (const child of sessions.values()) {
      const { spawned, parent_session_id, state } = child.session;
      const isChild = spawned && parent_session_id === parent.session.session_id;
      if (isChild && state !== 'deleted' && !family.includes(child)) family.push(child);
    }
  }
  return family;
}
