import type { Session } from '@qd/contracts/session.ts';
import { hasToolsElsewhere } from '../machines/runPlaces.ts';

/** The agent is in the cloud and works on one of the user's devices, which may be this computer. */
export function usesLocalExecLink(session: Session): boolean {
  const { session_id, control_side, state } = session;
  return (
    !session_id.startsWith('pending-') &&
    control_side !== 'local' &&
    state !== 'archived' &&
    state !== 'deleted' &&
    hasToolsElsewhere(session)
  );
}
