import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { PER_PROJECT_LIMIT } from '#app/session-lists/index.ts';
import { sessionActivityTime } from '#app/sessions/index.ts';

/** It counts among a project's chats. */
export function isOpenSession({ state }: Pick<Session, 'state'>): boolean {
  return state !== 'archived' && state !== 'deleted';
}

/** How many chats a project has, with a mark where the service may know of more. */
export function chatCountOf(sessions: readonly Pick<Session, 'state'>[]): string {
  const more = sessions.length >= PER_PROJECT_LIMIT ? '+' : '';
  return `${sessions.filter(isOpenSession).length}${more}`;
}

/** When the project was made or one of its chats was last active. Empty when nobody knows. */
export function projectLastActivity(
  { created_at = '' }: Pick<Project, 'created_at'>,
  sessions: readonly Pick<Session, 'last_activity_at' | 'created_at'>[],
): string {
  return sessions.map(sessionActivityTime).reduce((a, b) => (b > a ? b : a), created_at);
}

const DAY_MS = 86_400_000;
const DAYS = 14;
export const SPARKLINE = { width: 120, height: 28 };
/** Above the highest point and below the lowest. */
const MARGIN = 3;

/** The points of a line through the days up to now, as high as many times fall on each. */
export function activitySparkline(times: readonly (string | undefined)[], nowMs: number): string {
  const counts = Array.from({ length: DAYS }, () => 0);
  for (const time of times) {
    const days = Math.floor((nowMs - (parseTimeMs(time) ?? -Infinity)) / DAY_MS);
    if (days >= 0 && days < DAYS) counts[DAYS - 1 - days]! += 1;
  }
  const { width, height } = SPARKLINE;
  const peak = Math.max(1, ...counts);
  return counts
    .map((count, day) => {
      const x = (day * width) / (DAYS - 1);
      const y = height - MARGIN - (count / peak) * (height - 2 * MARGIN);
      return `${x.toFixed(1)},${y.toFixed(1)}`;
    })
    .join(' ');
}
