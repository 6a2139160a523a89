import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';

/** The most that the service tells at once. */
export const RECENT_LIMIT = 200;
/** Of each project, so that quiet ones show some chats, too. */
export const PER_PROJECT_LIMIT = 20;
/** So many changes at once may not be all of them. */
const CHANGES_LIMIT = 50;
/** Clocks of the service differ a little. */
const OVERLAP_MS = 5000;

export interface ChatLists {
  chats: readonly Session[];
  /** The newest change of which the lists tell. */
  until: string;
  /** Why some of the lists are missing. */
  missing?: unknown;
}

/** Asks the service for the chats that the sidebar lists. */
export function createSidebarLoads(call: ApiClient['call'], workspace_id: string) {
  async function list(filter: object): Promise<readonly Session[]> {
    const answer = await call('session.ListRecentSessions', { workspace_id, ...filter });
    return answer.sessions ?? [];
  }

  return {
    /** All lists. Rejects without the one of the latest chats. */
    async readLists(): Promise<ChatLists> {
      let missing: unknown;
      const unlessFailed = (lists: Promise<readonly Session[]>) =>
        lists.catch((error: unknown) => {
          missing = error;
          return [];
        });
      const [recent, ofEach, pinned] = await Promise.all([
        list({ page: { limit: RECENT_LIMIT } }),
        unlessFailed(list({ per_project_limit: PER_PROJECT_LIMIT })),
        unlessFailed(list({ pinned: true })),
      ]);
      return {
        chats: firstOfEach([...recent, ...ofEach, ...pinned]),
        // The lists may be answered at different moments. What changed after the first of them is asked
        // for again, or a chat that was deleted meanwhile would stay.
        until: [recent, ofEach].map(newestChange).toSorted()[0]!,
        missing,
      };
    },

    /** What has changed since then, also in chats that no list holds. Undefined when that is too much. */
    async readChanges(until: string): Promise<readonly Session[] | undefined> {
      const since = new Date(Date.parse(until) - OVERLAP_MS);
      const changed = await list({ updated_after: since.toISOString(), include_archived: true });
      return changed.length < CHANGES_LIMIT ? changed : undefined;
    },
  };
}

export function newestChange(sessions: readonly Session[]): string {
  return sessions.reduce(
    (newest, { updated_at = '' }) => (updated_at > newest ? updated_at : newest),
    '',
  );
}

function firstOfEach(sessions: readonly Session[]): readonly Session[] {
  const byId = Map.groupBy(sessions, ({ session_id }) => session_id);
  return [...byId.values()].map(([first]) => first!);
}
