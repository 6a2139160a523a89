import { SIDEBAR_PARTS, type SidebarPart } from './sidebarModel.ts';

// The keys of the sidebar's groups: "pinned", "recent", "flat" for the arrangement in one list, and
// one for each project, with its part before it.

export function projectGroupKey(part: SidebarPart, projectId: string): string {
  return `${part}:${projectId}`;
}

/** Undefined for a group that isn't a project's. */
export function projectOfGroup(key: string): string | undefined {
  const end = key.indexOf(':');
  return end === -1 ? undefined : key.slice(end + 1);
}

/** Undefined for a group that isn't a project's. */
export function partOfGroup(key: string): SidebarPart | undefined {
  return SIDEBAR_PARTS.find((part) => key.startsWith(`${part}:`));
}

/** Where a chat goes that is dropped on a group: a project, null for Recents, undefined for nowhere. */
export function dropTargetOf(key: string): string | null | undefined {
  return key === 'recent' ? null : projectOfGroup(key);
}
