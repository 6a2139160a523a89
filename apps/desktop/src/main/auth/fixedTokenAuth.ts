/*
 * Serves one given token for as long as a flag in memory says signed in; signing in or out only
 * flips that flag and reports it.
 */
import type { HostAuth } from './desktopAuth.ts';
import { jwtUserId } from './jwt.ts';

const LIFE_MS = 3_600_000;

/** Signed in with a token from the test mode: no file, no network. */
export function createFixedTokenAuth(
  token: string,
  onChange: (signedIn: boolean) => void,
  now: () => number = Date.now,
): HostAuth {
  // With no user id in the claims, `dev.u7` gives `u7`. Without a dot, `indexOf` gives -1, so the
  // slice starts at 0 and takes everything.
  const userId = jwtUserId(token) ?? token.slice(token.indexOf('.') + 1);
  let signedIn = true;

  return {
    get signedIn() {
      return signedIn;
    },
    restore: async () => signedIn,
    async startLogin() {
      signedIn = true;
      onChange(true);
      return { ok: true, userId };
    },
    cancelLogin() {},
    async getToken() {
      if (!signedIn) return null;
      return { access_token: token, expires_at: now() + LIFE_MS, user_id: userId };
    },
    async signOut() {
      signedIn = false;
      onChange(false);
    },
    async persistUnsaved() {},
  };
}
