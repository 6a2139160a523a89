import type { Session } from '@qd/contracts/session.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { SidebarState } from '@qd/core/stores/sidebar.ts';
import { GREETING_EXCLUDED_STATES } from '#app/sessions/index.ts';
import type { ShellSessions } from '#app/shell/index.ts';
import type { GreetingContext } from './greetingMemory.ts';
import type { GreetingTask } from './greetingRules.ts';

export interface GreetingFacts extends Pick<GreetingContext, 'scope' | 'projectId' | 'isWriting'> {
  sessions: ShellSessions;
  unread: SidebarState['unreadBySession'];
}

/** What the greeting depends on, from what the shell knows. */
export function greetingContext({ sessions, unread, ...rest }: GreetingFacts): GreetingContext {
  const lists = Object.values(sessions);
  const inProject = (rest.projectId !== null && lookUp(sessions, rest.projectId)) || [];
  return {
    ...rest,
    // Before the lists are there, nobody is taken for new.
    hasHistory: lists.length === 0 || lists.some((list) => list.some(isListed)),
    tasks: inProject
      .filter(isListed)
      .map((session) => greetingTaskSummary(session, session.session_id in unread)),
  };
}

function isListed({ state }: Session): boolean {
  return !GREETING_EXCLUDED_STATES.includes(state);
}

function greetingTaskSummary(session: Session, isUnread: boolean): GreetingTask {
  const completedAt = Date.parse(session.last_turn_at ?? '');
  return {
    status: taskStatus(session),
    seen: !isUnread,
    ...(!Number.isNaN(completedAt) && { completedAt }),
  };
}

function taskStatus({ state, last_turn_outcome, last_turn_at }: Session): GreetingTask['status'] {
  if (state === 'waiting') return 'wait';
  if (state === 'running' || state === 'starting' || state === 'queued') return 'run';
  if (last_turn_outcome && last_turn_outcome !== 'completed') return 'stop';
  // A turn that went well may leave no word of it.
  return last_turn_outcome || last_turn_at ? 'done' : undefined;
}
