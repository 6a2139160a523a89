import type { Session } from '@qd/contracts/session.ts';
import { useCallback, useSyncExternalStore } from 'react';
import { useOptionalAppServices } from '../AppServicesProvider.tsx';

const NONE: ReadonlyMap<string, Session> = new Map();

/** Every session as it is now. Empty where there is no app around. */
export function useSessionsById(): ReadonlyMap<string, Session> {
  const sessions = useOptionalAppServices()?.stores.sessions;
  const subscribe = useCallback(
    (onChange: () => void) => sessions?.subscribe(onChange) ?? (() => {}),
    [sessions],
  );
  return useSyncExternalStore(subscribe, () => sessions?.getState().byId ?? NONE);
}
