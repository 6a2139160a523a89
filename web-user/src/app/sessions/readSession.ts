import type { Session } from '@qd/contracts/session.ts';
import type { AppServices } from '../appServices.ts';

/** Asks the service for a session, and settles with its answer what was in doubt about it. */
export async function readSession(
  { api, stores }: { api: AppServices['api']; stores: Pick<AppServices['stores'], 'sessions'> },
  session_id: string,
): Promise<Session> {
  const take = stores.sessions.ask(session_id);
  const record = await api.call('session.GetSession', { session_id });
  take(record);
  return record;
}
