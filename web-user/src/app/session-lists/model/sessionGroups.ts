import type { Session } from '@qd/contracts/session.ts';
import type { SessionGroups } from '@qd/contracts/sidebar.ts';
import { isRecord } from '@qd/core/json.ts';

// Where chats show that the user filed elsewhere than in their own project.

/** Stands for Recents, the group of the chats outside any project. */
export const RECENTS = 'none';

/** Changes of session groups; null takes a chat back to where it belongs. */
export type GroupPatch = Readonly<Record<string, string | null>>;

type Placed = Pick<Session, 'session_id' | 'project_id' | 'standalone'>;

const MAX_LENGTH = 64;
export const MAX_GROUPS = 5000;

/** The project under which a chat shows, or null for Recents. */
export function sessionHomeGroup(session: Placed, groups: SessionGroups): string | null {
  const { session_id: id, project_id } = session;
  if (!Object.hasOwn(groups, id)) return project_id || null;
  const group = groups[id]!;
  return group === RECENTS ? null : group;
}

/** What a chat without a project is. It can really move into one, and can't just show there. */
export function isStandaloneSession({ standalone, project_id }: Placed): boolean {
  return standalone ?? !project_id;
}

/**
 * The groups once a chat and its family show in `target`, a project or null for Recents. Nothing for
 * a chat that has to move for good.
 */
export function regroupPatch(
  groups: SessionGroups,
  family: readonly Placed[],
  target: string | null,
): SessionGroups | null {
  const [moved] = family;
  if (target !== null && moved && isStandaloneSession(moved)) return null;
  return applyGroupPatches(groups, [
    Object.fromEntries(
      family.map(({ session_id, project_id }) => [
        session_id,
        (project_id || null) === target ? null : (target ?? RECENTS),
      ]),
    ),
  ]);
}

/** What a stored or received value holds of session groups. */
export function normalizeGroupMap(value: unknown): SessionGroups {
  if (!isRecord(value)) return {};
  const entries = Object.entries(value).filter((entry) => entry.every(isName));
  return Object.fromEntries(entries) as SessionGroups;
}

function isName(value: unknown): value is string {
  return typeof value === 'string' && value !== '' && value.length <= MAX_LENGTH;
}

/** As many as the service takes. Chats that this page knows come first. */
export function capGroupMap(groups: SessionGroups, isKnown: (id: string) => boolean) {
  const entries = Object.entries(groups);
  if (entries.length <= MAX_GROUPS) return groups;
  const known = entries.filter(([id]) => isKnown(id));
  const others = entries.filter(([id]) => !isKnown(id));
  return Object.fromEntries([...known, ...others].slice(0, MAX_GROUPS));
}

export function sameGroupMap(a: SessionGroups, b: SessionGroups): boolean {
  if (a === b) return true;
  const ids = Object.keys(a);
  return (
    ids.length === Object.keys(b).length &&
    ids.every((id) => Object.hasOwn(b, id) && a[id] === b[id])
  );
}

export function diffGroupMap(before: SessionGroups, after: SessionGroups): GroupPatch {
  const gone = Object.keys(before).filter((id) => !Object.hasOwn(after, id));
  const set = Object.entries(after).filter(
    ([id, group]) => !Object.hasOwn(before, id) || before[id] !== group,
  );
  return Object.fromEntries([...gone.map((id) => [id, null] as const), ...set]);
}

export function applyGroupPatches(
  groups: SessionGroups,
  patches: readonly GroupPatch[],
): SessionGroups {
  const entries = new Map(Object.entries(groups));
  for (const [id, group] of patches.flatMap((patch) => Object.entries(patch))) {
    if (group === null) entries.delete(id);
    else entries.set(id, group);
  }
  return Object.fromEntries(entries);
}
