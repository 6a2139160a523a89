import type { Session } from '@qd/contracts/session.ts';
import { sameElements } from '@qd/core/deepEqual.ts';
import type { Store } from '@qd/core/stores/store.ts';
import { compareTexts } from '@qd/core/text.ts';
import { sessionActivityTime } from '../sessions/sessionOrder.ts';

/**
 * The chats that the user still has to do with by project id, the latest activity first; those outside
 * any project under the empty text. Each is there once.
 */
export type ShellSessions = Readonly<Record<string, readonly Session[]>>;

export interface ShellSessionsState {
  readonly lists: ShellSessions;
}

/** For all who read the lists. */
export type ShellSessionsReader = Pick<Store<ShellSessionsState>, 'getState' | 'subscribe'>;

/** The sessions by list. A list in which nothing has changed is the same one as before. */
export function groupSessions(held: ShellSessions, sessions: readonly Session[]): ShellSessions {
  const groups = Map.groupBy(sessions.toSorted(byNewest), ({ standalone, project_id }) =>
    standalone ? '' : (project_id ?? ''),
  );
  const lists = Object.fromEntries(
    [...groups].map(([key, list]) => {
      const known = held[key];
      return [key, known && sameElements(known, list) ? known : list] as const;
    }),
  );
  const isSame =
    groups.size === Object.keys(held).length &&
    Object.entries(lists).every(([key, list]) => list === held[key]);
  return isSame ? held : lists;
}

/** All of them, the latest activity first. */
export function newestSessions(lists: ShellSessions): readonly Session[] {
  return Object.values(lists).flat().toSorted(byNewest);
}

/** For sorting: the latest activity first. */
function byNewest(a: Session, b: Session): number {
  return compareTexts(sessionActivityTime(b), sessionActivityTime(a));
}
