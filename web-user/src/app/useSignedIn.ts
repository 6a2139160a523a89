import { useSyncExternalStore } from 'react';
import { currentWebUserId, isWebSignedIn, onWebAuthChange } from './platform/auth/webAuthStore.ts';

// Asking the sign-in store drops an expired token and tells everybody. While React renders, that must
// not happen, so views read what the latest change left here.

let signedIn = isWebSignedIn();
let userId = currentWebUserId();
onWebAuthChange(() => {
  signedIn = isWebSignedIn();
  userId = currentWebUserId();
});

export function useSignedIn(): boolean {
  return useSyncExternalStore(onWebAuthChange, () => signedIn);
}

export function useSignedInUserId(): string | null {
  return useSyncExternalStore(onWebAuthChange, () => userId);
}
