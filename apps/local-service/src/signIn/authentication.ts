import { DEVICE_REVOKED, isRevoked } from '../devices.ts';
import { ServiceError } from '../operation.ts';
import type { ServiceState, User } from '../state.ts';
import type { SignIn, SignIns } from './signIns.ts';

export interface Caller {
  user: User;
  signIn: SignIn;
}

/** Holds the access token of a browser's sign-in; pages can't read it. */
export const ACCESS_COOKIE = '__Host-qd_at';

export interface AuthenticationOptions {
  state: ServiceState;
  signIns: SignIns;
}

/** Finds out who calls: by the bearer token, else by the cookie. Fails with `UNAUTHENTICATED`. */
export function createAuthentication({ state, signIns }: AuthenticationOptions) {
  function callerOfToken(token = ''): Caller {
    const signIn = signIns.readToken(token, 'kelvane')?.signIn;
    const user = signIn && state.users.get(signIn.user_id);
    if (!user) throw new ServiceError('UNAUTHENTICATED');
    return { user, signIn };
  }

  function callerOf(headers: Headers): Caller {
    const bearer = /^Bearer (.+)$/i.exec(headers.get('authorization') ?? '')?.[1];
    return callerOfToken(bearer ?? cookieOf(headers, ACCESS_COOKIE));
  }

  function requireDevice({ signIn }: Caller): void {
    if (!isRevoked(state, signIn.user_id, signIn.device_id)) return;
    throw new ServiceError('UNAUTHENTICATED', undefined, { reason: DEVICE_REVOKED });
  }

  return { callerOfToken, callerOf, requireDevice };
}

export type Authentication = ReturnType<typeof createAuthentication>;

export function cookieOf(headers: Headers, name: string): string | undefined {
  const cookies = (headers.get('cookie') ?? '').split('; ');
  return cookies.find((cookie) => cookie.startsWith(`${name}=`))?.slice(name.length + 1);
}
