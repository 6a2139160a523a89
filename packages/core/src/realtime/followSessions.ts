import type { SessionState } from '@qd/contracts/session.ts';
import { isRecord } from '../json.ts';
import type { SessionNews } from '../stores/knownSession.ts';
import type { SessionsStore } from '../stores/sessions.ts';
import type { RealtimeClient } from './client.ts';

/** Takes all news of sessions into their store, and nobody else does. Returns the end. */
export function followSessions(
  client: Pick<RealtimeClient, 'onAnySessionState'>,
  sessions: SessionsStore,
): () => void {
  return client.onAnySessionState(({ type, payload, session_id }) => {
    const news: SessionNews = isRecord(payload) ? payload : {};
    const id = news.session_id || session_id;
    if (id) sessions.receiveNews(id, { ...news, session_id: id, state: type as SessionState });
  });
}
