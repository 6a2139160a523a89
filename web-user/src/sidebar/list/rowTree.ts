import type { Session } from '@qd/contracts/session.ts';
import { deepEqual, sameElements } from '@qd/core/deepEqual.ts';
import type { SessionsState } from '@qd/core/stores/sessions.ts';
import { needsAttention, spawnParentOf } from '#app/session-lists/index.ts';

/** A row of a group: a chat, or the line that stands for the finished ones among its sub-chats. */
export type ListRow =
  | { kind: 'chat'; id: string; depth: number; childCount: number }
  /** `isEnd` closes the list that the line opened. */
  | { kind: 'done'; id: string; depth: number; count: number; isOpen: boolean; isEnd: boolean };

/** A chat that no other one of its group started, with all that stands below it. */
export interface ListRoot {
  rows: readonly ListRow[];
  /** Its own id and those of all chats that go back to it, shown or not. */
  family: readonly string[];
}

/** Whose sub-chats, and whose finished ones among them, the user has opened. */
export interface Unfolded {
  readonly kids: ReadonlySet<string>;
  readonly done: ReadonlySet<string>;
}

/** Chats further down don't show. */
const MAX_DEPTH = 2;

export function listRoots(sessions: readonly Session[], { kids, done }: Unfolded): ListRoot[] {
  const ids = new Set(sessions.map(({ session_id }) => session_id));
  const parentOf = (session: Session) => {
    const parent = spawnParentOf(session);
    return parent !== undefined && parent !== session.session_id && ids.has(parent)
      ? parent
      : undefined;
  };
  const childrenOf = Map.groupBy(sessions, parentOf);
  const active = new Map<string, boolean>();

  /** Itself, or one below it that would show. */
  function isActive(session: Session, depth: number): boolean {
    const { session_id: id } = session;
    const known = active.get(id);
    if (known !== undefined) return known;
    const is =
      needsAttention(session) ||
      (depth < MAX_DEPTH && (childrenOf.get(id) ?? []).some((child) => isActive(child, depth + 1)));
    active.set(id, is);
    return is;
  }

  function rowsOf(session: Session, depth: number): ListRow[] {
    const { session_id: id } = session;
    const children = depth < MAX_DEPTH ? (childrenOf.get(id) ?? []) : [];
    const own: ListRow = { kind: 'chat', id, depth, childCount: children.length };
    if (!kids.has(id) || children.length === 0) return [own];

    const below = (list: readonly Session[]) => list.flatMap((child) => rowsOf(child, depth + 1));
    const busy = children.filter((child) => isActive(child, depth + 1));
    const finished = children.filter((child) => !isActive(child, depth + 1));
    if (finished.length === 0) return [own, ...below(busy)];

    const isOpen = done.has(id);
    const fold = { kind: 'done', id, depth: depth + 1, count: finished.length, isOpen } as const;
    return [
      own,
      ...below(busy),
      { ...fold, isEnd: false },
      ...(isOpen ? [...below(finished), { ...fold, isEnd: true }] : []),
    ];
  }

  function familyOf({ session_id: id }: Session): string[] {
    const family = new Set([id]);
    // The set grows while it is walked through.
    for (const member of family) {
      for (const child of childrenOf.get(member) ?? []) family.add(child.session_id);
    }
    return [...family];
  }

  const roots = childrenOf.get(undefined) ?? [];
  return roots.map((root) => ({ rows: rowsOf(root, 0), family: familyOf(root) }));
}

/** Reads a group's rows. Builds them anew only when one of its own chats has changed. */
export function createRootsSelector(ids: readonly string[], unfolded: Unfolded) {
  let records: readonly Session[] = [];
  let roots: readonly ListRoot[] = [];

  return ({ byId }: Pick<SessionsState, 'byId'>): readonly ListRoot[] => {
    const next = ids.flatMap((id) => byId.get(id) ?? []);
    if (sameElements(next, records)) return roots;
    records = next;
    const built = listRoots(next, unfolded);
    if (!deepEqual(built, roots)) roots = built;
    return roots;
  };
}
