import { useMemo } from 'react';
import { useLocation, useParams } from 'react-router';
import { NEW_TASK_KEY, type PendingTask } from '#app/tasks/index.ts';
import { useTypedStore } from '#app/typed/index.ts';
import { projectOfDraft } from '../../composer/index.ts';

/** How the user came to the page. */
export interface PageEntry {
  path: string;
  /** The project that the address names, else that of a half-written task; null when it is to be none. */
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
  const typed = useTypedStore();
  const kept = useMemo(
    () => projectOfDraft(typed, NEW_TASK_KEY),
    // oxlint-disable-next-line react/exhaustive-deps -- what the user finds there counts, not what follows
    [typed, key],
  );
  return {
    path: pathname,
    projectId: task ? task.group || null : (projectId ?? (loose === undefined ? kept : null)),
    key: [userId, projectId ?? '', loose ?? ''].join('|'),
    visit: key,
  };
}
