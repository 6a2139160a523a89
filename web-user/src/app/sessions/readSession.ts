import type { Session } from '@qd/contracts/session.ts';
import type { AppServices } from '../appServices.ts';

/** Asks the service for a session, and settles with its answer what was in doubt about it. */
export async function readSession(
  { api, stores }: { api: AppServices['api']; stores: Pick<AppServices['stores'], 'sessions'> },
  session_id: string,
): Promise<Session> {
  const take = stores.sessions.ask(session_id);
  // Equal questions share an answer, unless they have a signal: an older one knows less than was told since.
  const { signal } = new AbortController();
  const record = await api.call('session.GetSession', { session_id }, { signal });
  take(record);
  return record;
}
