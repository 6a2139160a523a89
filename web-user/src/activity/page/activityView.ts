import type { Session } from '@qd/contracts/session.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { TextPair } from '@qd/core/text.ts';
import { PER_PROJECT_LIMIT, RECENT_LIMIT } from '#app/session-lists/index.ts';
import {
  activityMs,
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

type Chosen = Pick<ActivityFilters, 'states' | 'hours'>;

/**
 * Leaves out what was deleted or has left the chosen states since it was loaded, and what was only changed
 * in the chosen time, as a chat of last year that was archived and brought back.
 */
export function isShown(session: Session, { states, hours }: Chosen, nowMs: number): boolean {
  const { state } = session;
  if (state === 'deleted' || (states.length > 0 && !states.includes(state))) return false;
  return !Number.isFinite(hours) || activityMs(session) >= nowMs - hours * HOUR_MS;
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

/** Undefined where the sidebar may lack some: no number is better than a wrong one. */
export interface ActivityCounts {
  all: number | undefined;
  byProject: Readonly<Record<string, number | undefined>>;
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
    isShown(session, { states, hours }, nowMs) &&
    (!words || titleOf(session).toLowerCase().includes(words));
  const countOf = (known: readonly Session[]) => known.filter(isCounted).length;

  const inTime = sessions.filter(
    (session) =>
      (states.length > 0 || session.state !== 'archived') &&
      (!Number.isFinite(hours) || isSince(session, nowMs - hours * HOUR_MS)),
  );
  // The sidebar has the newest of all, and of each project. Fewer than it may have are all there are.
  const hasAll = inTime.length < RECENT_LIMIT;
  const byProject = Map.groupBy(inTime, ({ project_id: id = '' }) => id);
  return {
    all: hasAll ? countOf(inTime) : undefined,
    byProject: Object.fromEntries(
      [...byProject].map(([id, known]) => [
        id,
        hasAll || known.length < PER_PROJECT_LIMIT ? countOf(known) : undefined,
      ]),
    ),
  };
}

function isSince(session: Session, sinceMs: number): boolean {
  return (parseTimeMs(lastChangeTime(session)) ?? -Infinity) >= sinceMs;
}
