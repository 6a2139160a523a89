import { useEffect, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useLatest } from '#kit/ui/index.ts';
import { getAccounts, type Accounts } from './accounts.ts';

export function useAccounts(): Accounts {
  return getAccounts(useAppServices());
}

/** Names of models, the latest first. */
export function useRecentModels(): readonly string[] {
  const { prefs } = useAccounts();
  return useSyncExternalStore(prefs.subscribe, () => prefs.get().recent);
}

export interface PickerRequestOptions {
  /** Without one the picker is that of the next task. */
  sessionId?: string;
  /** The picker can choose now. */
  isEnabled: boolean;
  onOpen: () => void;
}

/** Opens a picker when some other screen asks for it. */
export function usePickerRequest({ sessionId, isEnabled, onOpen }: PickerRequestOptions): void {
  const { picker } = useAccounts();
  const request = useStore(picker.store, (state) => state.request);
  const latestOpen = useLatest(onOpen);
  const isMeant = isEnabled && request !== undefined && request.sessionId === sessionId;

  useEffect(() => {
    if (!isMeant) return;
    picker.close(request.seq);
    latestOpen.current();
  }, [isMeant, picker, request, latestOpen]);
}
