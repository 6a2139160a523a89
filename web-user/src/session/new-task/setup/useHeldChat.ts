import { useMemo, useSyncExternalStore } from 'react';
import { useHeldThreadStore, type HeldThread, type HeldThreadStore } from '#app/heldThreads.ts';
import { parseHeldForm, type HeldForm } from '../flow/index.ts';

export interface HeldChat {
  store: HeldThreadStore;
  /** Null when no chat waits for a plan. */
  thread: HeldThread | null;
  /** What it was written for. */
  form: HeldForm | undefined;
}

/** The user's chat that waits for a paid plan. */
export function useHeldChat(userId: string): HeldChat {
  const store = useHeldThreadStore(userId);
  const thread = useSyncExternalStore(store.subscribe, store.get);
  const stored = thread?.form;
  const form = useMemo(() => parseHeldForm(stored), [stored]);
  return useMemo(() => ({ store, thread, form }), [store, thread, form]);
}
