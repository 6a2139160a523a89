import type { Session } from '@qd/contracts/session.ts';
import { isSessionLive, readOnlyReasonText, sessionStateText } from '#app/sessions/index.ts';
import { placeTexts, useDeviceRemoved } from '#computer/machines/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useControlledHere } from '../status/index.ts';

/** Why the session takes no messages. */
export function useDisabledReason(session: Session | undefined): string | undefined {
  const t = useT();
  const isRemoved = useDeviceRemoved(session);
  const isControlledHere = useControlledHere(session) && session?.state === 'remote';
  if (isRemoved) return t(placeTexts.deviceRemoved);
  if (!session || isSessionLive(session.state) || isControlledHere) return undefined;
  return t(readOnlyReasonText(session, sessionStateText(session)));
}
