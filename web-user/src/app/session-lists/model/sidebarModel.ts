import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { SessionGroups } from '@qd/contracts/sidebar.ts';
import { compareTexts } from '@qd/core/text.ts';
import { lastChangeTime, sortedByActivity } from '../../sessions/sessionOrder.ts';
import { isListedSession, sessionSide } from '../../sessions/sessionState.ts';
import { sessionHomeGroup } from './sessionGroups.ts';

/** The lists of projects: those in the cloud stand above those on computers. */
export const SIDEBAR_PARTS = ['cloud', 'local'] as const;
export type SidebarPart = (typeof SIDEBAR_PARTS)[number];

export interface ProjectSessions {
  project: Project;
  sessions: readonly Session[];
}

/** All that the sidebar lists, in its order. */
export interface SidebarModel {
  pinned: readonly Session[];
  parts: readonly { part: SidebarPart; projects: readonly ProjectSessions[] }[];
  /** Outside any project, or shown as if they were. */
  recent: readonly Session[];
  /** Every chat that isn't pinned, for the arrangement in one list. */
  all: readonly Session[];
}

export interface SidebarSource {
  sessions: readonly Session[];
  projects: readonly Project[];
  /** As the user dragged them. */
  projectOrder: readonly string[];
  groups: SessionGroups;
}

const NONE: readonly Session[] = [];

export function buildSidebarModel(source: SidebarSource): SidebarModel {
  const { sessions, projects, projectOrder, groups } = source;
  const listed = sortedByActivity(sessions.filter(isListedSession));
  const all = listed.filter(({ pinned }) => !pinned);

  const ordered = orderProjects(projects, projectOrder);
  const lists = new Map(ordered.map(({ project_id }) => [project_id, [] as Session[]]));
  const recent: Session[] = [];
  for (const session of all) {
    const home = sessionHomeGroup(session, groups);
    const list = (home !== null && lists.get(home)) || recent;
    list.push(session);
  }

  return {
    pinned: listed.filter(({ pinned }) => pinned),
    parts: SIDEBAR_PARTS.map((part) => ({
      part,
      projects: ordered
        .filter((project) => sessionSide(project) === part)
        .map((project) => ({ project, sessions: lists.get(project.project_id) ?? NONE })),
    })),
    recent,
    all,
  };
}

/** Pinned ones first, then new ones, then the others as the user has put them. */
function orderProjects(projects: readonly Project[], savedOrder: readonly string[]): Project[] {
  const places = new Map(savedOrder.map((id, place) => [id, place]));
  const placeOf = ({ project_id }: Project) => places.get(project_id) ?? -1;
  return projects
    .filter(({ state }) => state !== 'deleted')
    .toSorted(
      (a, b) =>
        Number(b.pinned ?? false) - Number(a.pinned ?? false) ||
        placeOf(a) - placeOf(b) ||
        compareTexts(lastChangeTime(b), lastChangeTime(a)),
    );
}

/**
 * The saved order after a project of one part was dropped before another, or at the end for null.
 * Nothing when all stays as it is. `partIds` are the projects of the part, as shown.
 */
export function reorderProjects(
  savedOrder: readonly string[],
  partIds: readonly string[],
  movedId: string,
  beforeId: string | null,
): string[] | null {
  const isHere = (id: string) => partIds.includes(id);
  if (!isHere(movedId) || beforeId === movedId) return null;
  if (beforeId !== null && !isHere(beforeId)) return null;

  const others = partIds.filter((id) => id !== movedId);
  const place = beforeId === null ? others.length : others.indexOf(beforeId);
  const newIds = others.toSpliced(place, 0, movedId);
  if (newIds.every((id, index) => id === partIds[index])) return null;

  // Projects of the other part keep their places between those of this one.
  const next = newIds.values();
  return [...partIds.filter((id) => !savedOrder.includes(id)), ...savedOrder].map((id) =>
    isHere(id) ? next.next().value! : id,
  );
}
