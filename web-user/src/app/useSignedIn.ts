import { useAppServices } from './AppServicesProvider.tsx';
import { useStore } from './useStore.ts';

// Asking the sign-in store drops an expired token and tells everybody. While React renders, that must
// not happen, so views read what the app object has noted of the latest change.

export function useSignedIn(): boolean {
  return useStore(useAppServices().stores.account, ({ status }) => status !== 'signedOut');
}

export function useSignedInUserId(): string | null {
  return useStore(useAppServices().stores.account, ({ userId }) => userId ?? null);
}
