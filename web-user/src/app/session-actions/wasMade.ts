import type { Session } from '@qd/contracts/session.ts';
import { isRetryable } from '@qd/core/api/client.ts';
import { readSession } from '../sessions/readSession.ts';

/**
 * Whether a change of a session was made although its answer got lost. The service is asked for the session
 * and not for the change again: somebody may have taken that back meanwhile.
 */
export async function wasMade(
  app: Parameters<typeof readSession>[0],
  sessionId: string,
  error: unknown,
  isChanged: (now: Session) => boolean,
): Promise<boolean> {
  if (!isRetryable(error)) return false;
  return readSession(app, sessionId, { retry: false }).then(isChanged, () => false);
}
