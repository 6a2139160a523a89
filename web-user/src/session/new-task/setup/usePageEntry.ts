import { useLocation, useParams } from 'react-router';
import type { PendingTask } from '#app/tasks/index.ts';

/** How the user came to the page. */
export interface PageEntry {
  path: string;
  /** The project that the address names; null when it asks for none. */
  projectId: string | null | undefined;
  /** Another one with each project that the address names, or when it asks for none once more. */
  key: string;
  /** Another one with each step that leads here. */
  visit: string;
}

/** `task` is one that is being changed, on its own page. */
export function usePageEntry(userId: string, task: PendingTask | undefined): PageEntry {
  const { pathname, state, key } = useLocation();
  const { projectId } = useParams();
  const { loose } = (state ?? {}) as { loose?: number };
  return {
    path: pathname,
    projectId: task ? task.group || null : (projectId ?? (loose === undefined ? undefined : null)),
    key: [userId, projectId ?? '', loose ?? ''].join('|'),
    visit: key,
  };
}
