import type { Session } from '@qd/contracts/session.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { TextPair } from '@qd/core/text.ts';
import {
  dayGroup,
  lastChangeTime,
  mergeSessionState,
  sessionActivityTime,
} from '#app/sessions/index.ts';
import type { ActivityFilters } from './activityFilters.ts';

const HOUR_MS = 60 * 60 * 1000;

/** The sessions with the state that they have now, as far as that is known. */
export function withLiveState(
  sessions: readonly Session[],
  byId: ReadonlyMap<string, Session>,
): readonly Session[] {
  return sessions.map((session) => mergeSessionState(session, byId.get(session.session_id)));
}

/** Leaves out what was deleted or has left the chosen states since it was loaded. */
export function isStillShown({ state }: Session, { states }: Pick<ActivityFilters, 'states'>) {
  return state !== 'deleted' && (states.length === 0 || states.includes(state));
}

export interface ActivityDay {
  key: string;
  label: TextPair;
  sessions: readonly Session[];
}

export function groupByDay(sessions: readonly Session[], nowMs: number): ActivityDay[] {
  // With the year, which the headings don't tell.
  const days = Map.groupBy(sessions, (session) =>
    new Date(sessionActivityTime(session)).toDateString(),
  );
  return [...days].map(([key, ofDay]) => ({
    key,
    label: dayGroup(sessionActivityTime(ofDay[0]!), nowMs),
    sessions: ofDay,
  }));
}

export interface ActivityCounts {
  all: number;
  byProject: Readonly<Record<string, number>>;
}

export interface CountOptions extends Pick<ActivityFilters, 'hours' | 'states' | 'query'> {
  titleOf: (session: Session) => string;
  nowMs: number;
}

/** How many of the sessions that the sidebar knows the other filters let through, by project. */
export function countByProject(
  sessions: readonly Session[],
  { hours, states, query, titleOf, nowMs }: CountOptions,
): ActivityCounts {
  const words = query.toLowerCase();
  const isCounted = (session: Session) =>
    isStillShown(session, { states }) &&
    (states.length > 0 || session.state !== 'archived') &&
    (!Number.isFinite(hours) || isSince(session, nowMs - hours * HOUR_MS)) &&
    (!words || titleOf(session).toLowerCase().includes(words));

  const counted = sessions.filter(isCounted);
  const byProject = new Map<string, number>();
  for (const { project_id: id } of counted) {
    if (id) byProject.set(id, (byProject.get(id) ?? 0) + 1);
  }
  return { all: counted.length, byProject: Object.fromEntries(byProject) };
}

function isSince(session: Session, sinceMs: number): boolean {
  return (parseTimeMs(lastChangeTime(session)) ?? -Infinity) >= sinceMs;
}
