import type { AppStores } from '@qd/core/stores/index.ts';
import {
  partOfGroup,
  projectOfGroup,
  reorderProjects,
  sidebarTexts as texts,
  type SidebarSync,
} from '#app/session-lists/index.ts';
import { translate } from '#kit/text/language.ts';
import type { Moves, PushToast } from '#kit/ui/index.ts';

export interface ProjectOrderParts {
  stores: Pick<AppStores, 'sidebar'>;
  sync: Pick<SidebarSync, 'data' | 'updatePrefs'>;
  toast: PushToast;
}

/** Where a project goes: before another one of its part, or after it. */
export interface ProjectPlace {
  id: string;
  target: string;
  isAfter?: boolean;
}

export function placeProject(parts: ProjectOrderParts, { id, target, isAfter }: ProjectPlace) {
  const { sync, toast } = parts;
  const ids = projectsBeside(parts, id);
  const others = ids.filter((other) => other !== id);
  const next = others[others.indexOf(target) + (isAfter ? 1 : 0)] ?? null;
  const project_order = reorderProjects(
    sync.data.getState().prefs?.project_order ?? [],
    ids,
    id,
    next,
  );
  if (!project_order) return;
  sync
    .updatePrefs({ project_order })
    .catch(() => toast(translate(texts.reorderFailed), { error: true }));
}

/** What moves a project past the one above or below it, where that is possible. */
export function projectMoves(parts: ProjectOrderParts, id: string): Moves {
  const ids = projectsBeside(parts, id);
  const at = ids.indexOf(id);
  const { projects } = parts.sync.data.getState();
  const pinned = new Set(projects.flatMap((one) => (one.pinned ? one.project_id : [])));

  function past(target: string | undefined, isAfter: boolean): (() => void) | undefined {
    // Pinned projects stay above the others.
    if (target === undefined || pinned.has(target) !== pinned.has(id)) return undefined;
    return () => placeProject(parts, { id, target, isAfter });
  }
  return { up: past(ids[at - 1], false), down: past(ids[at + 1], true) };
}

/** All projects of the same part, in the order in which they show. */
function projectsBeside({ stores }: ProjectOrderParts, projectId: string): string[] {
  const { groupOrder } = stores.sidebar.getState();
  const own = groupOrder.find((key) => projectOfGroup(key) === projectId);
  if (own === undefined) return [];
  return groupOrder
    .filter((key) => partOfGroup(key) === partOfGroup(own))
    .map((key) => projectOfGroup(key)!);
}
