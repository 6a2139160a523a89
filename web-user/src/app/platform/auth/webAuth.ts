import type { PlatformAuth } from '@qd/core/platform/auth.ts';
import { getCookieSession, getWebToken, onWebUserChange, setWebToken } from './webAuthStore.ts';
import { loginReturnPath, pageNavigator, webLoginUrl } from './webLogin.ts';
import type { WebSessionClient } from './webSession.ts';

export interface WebAuthOptions {
  nav?: { assign: (url: string) => void };
  /** The address to return to after a sign-in. */
  returnTo?: () => string;
  baseUrl?: string;
}

/** The browser version's sign-in: a token while the page holds one, else the session cookie. */
export function createWebAuth(
  session: WebSessionClient,
  { nav = pageNavigator, returnTo = loginReturnPath, baseUrl = '' }: WebAuthOptions = {},
): PlatformAuth {
  let cookieRenewed = false;

  return {
    get mode() {
      return getWebToken() ? 'memory' : 'cookie';
    },
    getToken: async () => getWebToken(),
    async refresh() {
      cookieRenewed = false;
      if (getWebToken()) {
        setWebToken(null);
        return getCookieSession() !== null;
      }
      if (!getCookieSession()) return false;
      cookieRenewed = await session.refresh();
      return cookieRenewed;
    },
    setToken: setWebToken,
    signIn: () => nav.assign(webLoginUrl(returnTo(), baseUrl)),
    signOut: () => session.logout(),
    onUnauthenticated() {
      // A call refused right after a renewal means that the session is worth nothing.
      if (cookieRenewed && getCookieSession()) session.expire();
    },
    onChange: onWebUserChange,
  };
}
