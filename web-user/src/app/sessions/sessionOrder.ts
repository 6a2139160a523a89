import type { Session } from '@qd/contracts/session.ts';
import { parseTimeMs } from '@qd/core/time.ts';

type Timed = Pick<Session, 'last_activity_at' | 'created_at'>;
type Changed = Pick<Session, 'updated_at' | 'created_at'>;
type Ordered = Timed & Pick<Session, 'session_id'>;

/** Renames and model changes don't count as activity. Empty when the record has no time. */
export function sessionActivityTime({ last_activity_at, created_at }: Timed): string {
  return last_activity_at || created_at || '';
}

/** When a chat or project last changed in any way. Empty when the record has no time. */
export function lastChangeTime({ updated_at, created_at }: Changed): string {
  return updated_at || created_at || '';
}

/** For sorting: the latest activity first. */
export function compareSessions(a: Ordered, b: Ordered): number {
  const aMs = parseTimeMs(sessionActivityTime(a)) ?? -Infinity;
  const bMs = parseTimeMs(sessionActivityTime(b)) ?? -Infinity;
  if (aMs !== bMs) return aMs > bMs ? -1 : 1;
  if (a.session_id === b.session_id) return 0;
  return a.session_id > b.session_id ? -1 : 1;
}

/** For sorting: pinned sessions first. */
export function comparePinnedSessions(
  a: Ordered & Pick<Session, 'pinned'>,
  b: Ordered & Pick<Session, 'pinned'>,
): number {
  return Number(Boolean(b.pinned)) - Number(Boolean(a.pinned)) || compareSessions(a, b);
}

/**
 * Pinned sessions first, each block with the latest activity first. For long lists: every time is read
 * once, and only for records that are new.
 */
export function sortedByActivity<Item extends Ordered & Pick<Session, 'pinned'>>(
  sessions: readonly Item[],
): Item[] {
  return sessions
    .map((session) => ({ session, isPinned: Boolean(session.pinned), ms: activityMs(session) }))
    .sort(
      (a, b) =>
        Number(b.isPinned) - Number(a.isPinned) ||
        (a.ms === b.ms ? compareSessions(a.session, b.session) : b.ms - a.ms),
    )
    .map(({ session }) => session);
}

const msOfRecords = new WeakMap<Timed, number>();

/** When the session was active last; -Infinity when nobody knows. */
export function activityMs(record: Timed): number {
  let ms = msOfRecords.get(record);
  if (ms === undefined) {
    ms = parseTimeMs(sessionActivityTime(record)) ?? -Infinity;
    msOfRecords.set(record, ms);
  }
  return ms;
}
