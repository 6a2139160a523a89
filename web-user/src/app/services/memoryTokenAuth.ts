import type { ApiAuth } from '@qd/core/platform/auth.ts';
import { getCookieSession, getWebToken, setWebToken } from '../platform/auth/webAuthStore.ts';
import type { WebSessionClient } from '../platform/auth/webSession.ts';

/** The sign-in of services that are used without a platform. */
export function createMemoryTokenAuth(session: WebSessionClient): ApiAuth {
  let cookieRenewed = false;

  return {
    mode: 'memory',
    getToken: async () => getWebToken(),
    async refresh() {
      cookieRenewed = false;
      if (getCookieSession()) cookieRenewed = await session.refresh();
      else setWebToken(null);
      return cookieRenewed;
    },
    onUnauthenticated() {
      if (cookieRenewed && getCookieSession()) session.expire();
    },
  };
}
