import type { Session } from '@qd/contracts/session.ts';
import { isSessionLive, readOnlyReasonText, sessionStateText } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useControlledHere } from '../status/index.ts';

/** Why the session takes no messages. */
export function useDisabledReason(session: Session | undefined): string | undefined {
  const t = useT();
  const isControlledHere = useControlledHere(session) && session?.state === 'remote';
  if (!session || isSessionLive(session.state) || isControlledHere) return undefined;
  return t(readOnlyReasonText(session, sessionStateText(session)));
}
