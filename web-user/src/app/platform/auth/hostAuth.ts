import type { HostTokenSource, KelvaneToken, PlatformAuth } from '@qd/core/platform/auth.ts';
import {
  currentWebUserId,
  getWebToken,
  onWebAuthChange,
  onWebUserChange,
  setHostToken,
} from './webAuthStore.ts';

/** A sign-in that a host keeps. Its tokens come from there, and a refused one never comes back. */
export function createHostAuth(
  source: Omit<HostTokenSource, 'kind'>,
  hostSignOut?: () => Promise<void>,
): PlatformAuth {
  let pending: Promise<KelvaneToken | null> | undefined;
  let refusedAccess: string | undefined;
  // Whoever sets or clears the token while the host is asked goes before the host's answer.
  let changeCount = 0;
  onWebAuthChange(() => {
    changeCount += 1;
  });

  async function getToken(): Promise<KelvaneToken | null> {
    const held = getWebToken();
    if (held) return held;

    const countBefore = changeCount;
    pending ??= source.getToken().finally(() => {
      pending = undefined;
    });
    const token = await pending;
    if (changeCount !== countBefore) return getWebToken();
    if (token && token.access_token === refusedAccess) return null;
    // Without a next one, whoever had the last is signed out.
    if (token || currentWebUserId() !== null) setHostToken(token);
    return token;
  }

  return {
    mode: 'token',
    getToken,
    // Null says that the failed call had no token; nothing, that it had the one held now.
    async refresh(failed = getWebToken(), cause) {
      const held = getWebToken();
      if (held && held.access_token !== failed?.access_token) return true;

      if (failed) refusedAccess = failed.access_token;
      setHostToken(null);
      source.onUnauthenticated?.(cause);
      return false;
    },
    setToken: setHostToken,
    signIn: () => source.onUnauthenticated?.(),
    async signOut() {
      try {
        await hostSignOut?.();
      } finally {
        setHostToken(null);
      }
    },
    onUnauthenticated() {},
    onChange: onWebUserChange,
    onRetry: source.onRetry,
  };
}
