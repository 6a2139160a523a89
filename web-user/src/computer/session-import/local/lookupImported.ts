import type { LookupSessionImportsRequest } from '@qd/contracts/sessionImport.ts';
import type { LocalSession } from '@qd/core/platform/localImport.ts';
import type { AppServices } from '#app/appServices.ts';
import { inBatches } from './inBatches.ts';

const ORIGINS = ['claude_code', 'codex'] as const satisfies readonly LocalSession['source'][];

/** The chats that earlier imports have made, by the ids of the sessions here. */
export async function lookupImported(
  sessions: readonly LocalSession[],
  call: AppServices['api']['call'],
  signal?: AbortSignal,
): Promise<ReadonlyMap<string, string>> {
  const imported = new Map<string, string>();
  for (const origin of ORIGINS) {
    const own = sessions.filter((session) => session.source === origin);
    const ids = new Set(own.flatMap(({ originalSessionId }) => originalSessionId || []));
    const chats = new Map<string, string>();
    for (const batch of inBatches([...ids])) {
      if (signal?.aborted) return imported;
      const request: LookupSessionImportsRequest = { origin, original_session_ids: batch };
      const { items = [] } = await call('session.LookupSessionImports', request);
      for (const { original_session_id, session_id } of items) {
        if (original_session_id && session_id) chats.set(original_session_id, session_id);
      }
    }
    for (const { id, originalSessionId } of own) {
      const chat = chats.get(originalSessionId);
      if (chat) imported.set(id, chat);
    }
  }
  return imported;
}
