import type { Session, SessionState } from '@qd/contracts/session.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';
import { withEntry } from '@qd/core/stores/store.ts';
import { reuseRecords } from './reuseRecords.ts';

/** Recent sessions by project id; those outside any project under the empty text. Each is there once. */
export type ShellSessions = Readonly<Record<string, readonly Session[]>>;

/** The longest page that the service gives, and the longest list that is kept. */
export const SESSION_LIST_LIMIT = 200;

const HIDDEN_STATES: readonly SessionState[] = ['archived', 'deleted'];

/** The list that a session belongs to. */
export function placementKey({
  standalone,
  project_id,
}: Pick<Session, 'standalone' | 'project_id'>): string {
  return standalone ? '' : (project_id ?? '');
}

/** Keeps the first of each session; the same list when there is only one of each. */
export function uniqueSessions(sessions: readonly Session[]): readonly Session[] {
  const byId = Map.groupBy(sessions, ({ session_id }) => session_id);
  return byId.size === sessions.length ? sessions : [...byId.values()].map(([first]) => first!);
}

/** The sessions by list. Those of unknown projects are left out, as soon as the projects are known. */
export function groupSessions(
  sessions: readonly Session[],
  projectIds?: readonly string[],
): ShellSessions {
  const groups = Map.groupBy(sessions, placementKey);
  const keys = projectIds ? ['', ...projectIds] : new Set(['', ...groups.keys()]);
  return Object.fromEntries([...keys].map((key) => [key, groups.get(key) ?? []]));
}

/** Lists by key, as far as they could be loaded. */
export type LoadedLists = Readonly<Record<string, readonly Session[] | undefined>>;

/**
 * Takes over loaded lists, and drops those that are no longer among them. One that couldn't be loaded
 * stays as it was, and so does every object that hasn't changed.
 */
export function mergeLists(held: ShellSessions, loaded: LoadedLists): ShellSessions {
  const seen = new Set<string>();
  const merged = Object.entries(loaded).map(([key, sessions]) => {
    const own = held[key] ?? [];
    const unseen = uniqueSessions(sessions ?? own).filter(
      ({ session_id }) => !seen.has(session_id),
    );
    for (const { session_id } of unseen) seen.add(session_id);
    return [key, reuseRecords(own, unseen, ({ session_id }) => session_id)] as const;
  });
  const isSame =
    merged.length === Object.keys(held).length &&
    merged.every(([key, sessions]) => sessions === held[key]);
  return isSame ? held : Object.fromEntries(merged);
}

/** Takes in changed sessions: moved to their lists, newest first, and dropped when archived or deleted. */
export function upsertSessions(held: ShellSessions, changed: readonly Session[]): ShellSessions {
  const last = new Map(changed.map((session) => [session.session_id, session]));
  let lists = held;
  for (const session of last.values()) lists = upsertSession(lists, session);
  return lists;
}

function upsertSession(held: ShellSessions, session: Session): ShellSessions {
  const { session_id: id, state } = session;
  const ownKey = placementKey(session);
  const isHidden = HIDDEN_STATES.includes(state);
  let lists = held;
  for (const [key, list] of Object.entries(held)) {
    const isElsewhere = key !== ownKey || isHidden;
    if (isElsewhere && list.some(({ session_id }) => session_id === id)) {
      lists = withEntry(
        lists,
        key,
        list.filter(({ session_id }) => session_id !== id),
      );
    }
  }
  if (isHidden) return lists;

  const own = lists[ownKey] ?? [];
  const known = own.find(({ session_id }) => session_id === id);
  const next = { ...known, ...session };
  if (deepEqual(next, known)) return lists;
  const others = own.filter((other) => other !== known);
  const sorted = [next, ...others].toSorted(byNewest).slice(0, SESSION_LIST_LIMIT);
  return withEntry(lists, ownKey, sorted);
}

/** What the user still has to do with, over all lists. */
export function listedSessions(lists: ShellSessions): readonly Session[] {
  return Object.values(lists)
    .flat()
    .filter(({ state }) => !HIDDEN_STATES.includes(state));
}

/** Those that the user still has to do with, the latest change first. */
export function newestSessions(lists: ShellSessions): readonly Session[] {
  return listedSessions(lists).toSorted(byNewest);
}

/**
 * From when on to ask for changes: a little before the newest one that is known, since the service
 * may write slightly out of order. Nothing without any session.
 */
export function updatedSince(lists: ShellSessions, marginMs = 5000): string | undefined {
  const newest = Object.values(lists).flat().map(changeTime).toSorted().at(-1);
  const newestMs = Date.parse(newest ?? '');
  return Number.isNaN(newestMs) ? undefined : new Date(newestMs - marginMs).toISOString();
}

/** For sorting: the latest change first. */
function byNewest(a: Session, b: Session): number {
  const [aTime, bTime] = [changeTime(a), changeTime(b)];
  if (aTime === bTime) return 0;
  return aTime > bTime ? -1 : 1;
}

function changeTime({ updated_at, created_at }: Session): string {
  return updated_at ?? created_at ?? '';
}
