import type { EffortLevel } from '@qd/contracts/common.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSignedInUserId } from '#app/useSignedIn.ts';
import { useLatest } from '#kit/ui/index.ts';
import { newSessionPrefsStoreOf, type NewSessionPrefs } from '../../new-task/selection/index.ts';

/** What the session's next messages run with, in place of its own effort. */
export type PickedEffort = [EffortLevel | undefined, (effort: EffortLevel | undefined) => void];

/**
 * The effort that the user picked for this agent and model, here or on any other page. With another
 * model it counts no more.
 */
export function usePickedEffort(session: Session | undefined): PickedEffort {
  const { storage } = useAppServices().platform;
  const userId = useSignedInUserId();
  const key = session && [session.session_id, session.harness, session.model].join('|');
  const [state, setState] = useState<{ key?: string; effort?: EffortLevel }>({});
  const picked = state.key === key ? state.effort : undefined;
  const latest = useLatest({ session, picked });

  useEffect(() => {
    if (!userId || !key) return undefined;
    let isGone = false;
    const store = newSessionPrefsStoreOf(storage);
    function receive(prefs: NewSessionPrefs): void {
      const { session: current = {}, picked: now } = latest.current;
      const effort = carriedEffort(prefs, current, now);
      if (!isGone && effort) setState({ key, effort });
    }
    const unsubscribe = store.subscribe(userId, receive);
    void store.read(userId).then(receive);
    return () => {
      isGone = true;
      unsubscribe();
    };
  }, [storage, userId, key, latest]);

  return [picked, useCallback((effort) => setState({ key, effort }), [key])];
}

/** The remembered effort, if it is meant for this agent and model and says something new. */
function carriedEffort(
  { effort, model }: NewSessionPrefs,
  session: Pick<Session, 'harness' | 'model' | 'reasoning_effort'>,
  picked: EffortLevel | undefined,
): EffortLevel | undefined {
  const isMeant =
    model?.model && model.harness === session.harness && model.model === session.model;
  return isMeant && effort !== (picked ?? session.reasoning_effort) ? effort : undefined;
}
