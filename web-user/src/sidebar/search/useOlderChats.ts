import type { Session } from '@qd/contracts/session.ts';
import { cutText } from '@qd/core/text.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { isListedSession } from '#app/sessions/sessionState.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useSettled } from '#kit/ui/index.ts';

/** How long typing must pause before the service is asked. */
const TYPING_PAUSE_MS = 250;
const MAX_LENGTH = 100;
const LIMIT = 10;
const NONE: readonly Session[] = [];

export interface OlderChats {
  chats: readonly Session[];
  /** They may not be all yet. */
  isAsking: boolean;
  /** Why nobody knows whether there are any. */
  error: unknown;
}

/** What the service finds by title, since the lists of a busy account hold its latest chats alone. */
export function useOlderChats(query: string): OlderChats {
  const { call } = useAppServices().api;
  const { workspace_id } = useWorkspace().workspace;
  const q = cutText(query.trim(), MAX_LENGTH);
  const settled = useSettled(q, TYPING_PAUSE_MS);
  const { data, error, loading } = useAsyncData(
    async () => {
      if (settled === '') return NONE;
      const { sessions = [] } = await call('session.ListRecentSessions', {
        workspace_id,
        q: settled,
        page: { limit: LIMIT },
      });
      return sessions.filter(isListedSession);
      // The search matches them with what is typed: those of the last pause may do as well.
    },
    [call, workspace_id],
    [settled],
  );
  return { chats: data ?? NONE, isAsking: loading || settled !== q, error };
}
