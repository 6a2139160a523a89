import type { Project } from '@qd/contracts/project.ts';
import type { SyncMode, SyncOverride } from '@qd/contracts/sync.ts';

export interface SyncChat {
  id: string;
  title: string;
  /** Undefined for a chat whose project isn't known. */
  projectId?: string;
}

/** What can have a mode of its own, and what does. */
export interface OverrideTargets {
  projects: readonly Project[];
  chats: readonly SyncChat[];
  ownModes: OwnModes;
  /** For all the others. */
  customDefault: SyncMode;
}

export interface OverrideFilter {
  query: string;
  /** Only what has a mode of its own. */
  onlyOwn: boolean;
  /** Which projects the user has opened or closed. The others open for what is looked for. */
  folds: ReadonlyMap<string, boolean>;
}

/** A project with the chats that show below it. */
export interface OverrideGroup {
  /** Undefined for chats whose project isn't known. */
  project?: { id: string; name: string };
  isOpen: boolean;
  chatCount: number;
  /** How many of all its chats have a mode of their own. */
  ownCount: number;
  chats: readonly SyncChat[];
  /** What its chats follow. */
  effectiveMode: SyncMode;
}

/** What the list shows: projects in their order, then the chats of none. */
export function groupOverrides(
  { projects, chats, ownModes, customDefault }: OverrideTargets,
  { query, onlyOwn, folds }: OverrideFilter,
): OverrideGroup[] {
  const wanted = query.trim().toLowerCase();
  const matches = (name: string) => name.toLowerCase().includes(wanted);
  const hasOwn = ({ id }: SyncChat) => ownModes.session.has(id);
  const known = new Set(projects.map(({ project_id }) => project_id));
  const byProject = Map.groupBy(chats, ({ projectId }) =>
    projectId !== undefined && known.has(projectId) ? projectId : undefined,
  );

  function groupOf(project: OverrideGroup['project']): OverrideGroup | undefined {
    const all = byProject.get(project?.id) ?? [];
    const own = project && ownModes.project.get(project.id);
    const byName = project !== undefined && matches(project.name);
    const shown = all.filter(
      (chat) => (byName || matches(chat.title)) && (!onlyOwn || own !== undefined || hasOwn(chat)),
    );
    if (shown.length === 0 && !(byName && (!onlyOwn || own))) return undefined;

    const ownCount = all.filter(hasOwn).length;
    return {
      project,
      isOpen: !project || (folds.get(project.id) ?? (!byName || (onlyOwn && ownCount > 0))),
      chatCount: all.length,
      ownCount,
      chats: shown,
      effectiveMode: own ?? customDefault,
    };
  }

  return [
    ...projects.map(({ project_id: id, name = id }) => groupOf({ id, name })),
    groupOf(undefined),
  ].filter((group) => group !== undefined);
}

/** The modes that projects and chats have of their own, by their ids. */
export type OwnModes = Readonly<Record<SyncOverride['scope'], ReadonlyMap<string, SyncMode>>>;

export function ownModesOf(overrides: readonly SyncOverride[]): OwnModes {
  const of = (wanted: SyncOverride['scope']) =>
    new Map(
      overrides
        .filter(({ scope }) => scope === wanted)
        .map(({ scope_id, mode }) => [scope_id, mode] as const),
    );
  return { project: of('project'), session: of('session') };
}
