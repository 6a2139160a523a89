/*
 * Passes the page's sign-in requests on to the host's sign-in service. All but the cancelling of a
 * login wait for the restore first, and they reject if it rejects.
 */
import type { HostAuth } from '../auth/desktopAuth.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface AuthHandlerOptions {
  auth: HostAuth;
  /** The restore of the saved sign-in: before it nobody seems to be signed in. */
  authReady: Promise<unknown>;
}

export function authHandlers({ auth, authReady }: AuthHandlerOptions): HandlersOf<'auth'> {
  return {
    async 'auth:startLogin'(arg) {
      await authReady;
      return auth.startLogin(arg?.provider);
    },
    'auth:cancelLogin': () => auth.cancelLogin(),
    async 'auth:getToken'(arg) {
      await authReady;
      return auth.getToken(arg?.forceRefresh);
    },
    async 'auth:signOut'() {
      await authReady;
      await auth.signOut();
    },
    async 'auth:isSignedIn'() {
      await authReady;
      // Read after the wait, since the value may change with the restore.
      return auth.signedIn;
    },
  };
}
