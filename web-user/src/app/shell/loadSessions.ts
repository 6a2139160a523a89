import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import {
  groupSessions,
  SESSION_LIST_LIMIT,
  uniqueSessions,
  type LoadedLists,
} from './sessionLists.ts';

/** How many of each project are asked for when there are too many altogether. */
const PER_PROJECT_LIMIT = 20;

/** Asks for recent sessions of one workspace. */
export type RecentSessions = (filter: object) => Promise<{
  sessions: readonly Session[];
  hasMore: boolean;
}>;

export function recentSessions(call: ApiClient['call'], workspaceId: string): RecentSessions {
  return async (filter) => {
    const { sessions = [], page } = await call<{
      sessions?: Session[];
      page?: { next_cursor?: string };
    }>('session.ListRecentSessions', { workspace_id: workspaceId, ...filter });
    return { sessions, hasMore: Boolean(page?.next_cursor) };
  };
}

/**
 * Loads the lists: with one call where the account is small, with a second one where that leaves
 * projects without their sessions, else list by list. Not complete when a new project needs a load of
 * its own. Null when nothing could be loaded.
 */
export async function loadSessions(
  recent: RecentSessions,
  projectIds: readonly string[] | undefined,
): Promise<{ lists: LoadedLists; isComplete: boolean } | null> {
  try {
    const { sessions, isComplete } = await loadAll(recent);
    if (isComplete || !projectIds)
      return { lists: groupSessions(sessions, projectIds), isComplete };
  } catch (error) {
    // Without a connection the other calls fail too.
    if (!projectIds || error instanceof NetworkError) return null;
  }
  return { lists: await loadEach(recent, projectIds), isComplete: false };
}

async function loadAll(
  recent: RecentSessions,
): Promise<{ sessions: readonly Session[]; isComplete: boolean }> {
  const { sessions, hasMore } = await recent({ page: { limit: SESSION_LIST_LIMIT } });
  const isCut = hasMore || sessions.length >= SESSION_LIST_LIMIT;
  if (!isCut || sessions.length === 0) return { sessions, isComplete: !isCut };
  try {
    const { sessions: ofEach } = await recent({ per_project_limit: PER_PROJECT_LIMIT });
    return { sessions: uniqueSessions([...sessions, ...ofEach]), isComplete: true };
  } catch {
    return { sessions, isComplete: false };
  }
}

async function loadEach(
  recent: RecentSessions,
  projectIds: readonly string[],
): Promise<LoadedLists> {
  const page = { limit: SESSION_LIST_LIMIT };
  const load = async (key: string, filter: object) => {
    const loaded = await recent({ ...filter, page }).catch(() => undefined);
    return [key, loaded?.sessions] as const;
  };
  return Object.fromEntries(
    await Promise.all([
      load('', { standalone: true }),
      ...projectIds.map((id) => load(id, { project_id: id })),
    ]),
  );
}
