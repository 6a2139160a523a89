import { useLocation, useParams } from 'react-router';
import { HELD_ROUTE } from '#app/heldThreads.ts';

/** How the user came to the page. */
export interface PageEntry {
  path: string;
  /** The page shows the chat that waits for a plan. */
  isHeld: boolean;
  /** The project that the address names; null when it asks for none. */
  projectId: string | null | undefined;
  /** Another one with each visit that begins anew. */
  key: string;
}

export function usePageEntry(userId: string): PageEntry {
  const { pathname, state } = useLocation();
  const { projectId } = useParams();
  const { loose } = (state ?? {}) as { loose?: number };
  const isHeld = pathname === HELD_ROUTE;
  return {
    path: pathname,
    isHeld,
    projectId: projectId ?? (loose === undefined ? undefined : null),
    key: [userId, isHeld ? 'held' : '', projectId ?? '', loose ?? ''].join('|'),
  };
}
