import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { ServiceState } from '../state.ts';
import { readJwt, signJwt } from './jwt.ts';

/** One sign-in of one user on one device. Its tokens are void as soon as it has ended. */
export interface SignIn {
  sign_in_id: string;
  user_id: string;
  /** The installation's own id, when the program that signed in has one. */
  device_id?: string;
  /** SHA-256 of the refresh tokens that are good now: the one used last, then all that it was answered with. */
  refresh_hashes?: string[];
  /** API tokens are numbered, so that all earlier ones can be declared expired. */
  last_token: number;
  first_valid_token: number;
}

/** `kelvane` opens the API, `gateway` only the exchange for such a token. */
export type Audience = 'kelvane' | 'gateway';

interface Claims {
  aud: Audience;
  user_id: string;
  sign_in_id: string;
  number: number;
  /** In seconds, as are all times in a token. */
  exp: number;
}

export interface IssuedToken {
  access_token: string;
  /** In seconds. */
  expires_in: number;
}

export interface ValidToken {
  signIn: SignIn;
  /** In milliseconds. */
  expiresAt: number;
}

/** How long an access token is good. */
const TOKEN_SECONDS = 3600;

export function createSignIns(state: ServiceState) {
  const signIns = state.table<SignIn>('sign-ins');
  const keys = state.table<string>('keys');
  const key = keys.get('tokens') ?? randomBytes(32).toString('base64url');
  keys.set('tokens', key);

  function start(userId: string, deviceId?: string): SignIn {
    const signIn: SignIn = {
      sign_in_id: randomUUID(),
      user_id: userId,
      ...(deviceId && { device_id: deviceId }),
      last_token: 0,
      first_valid_token: 1,
    };
    signIns.set(signIn.sign_in_id, signIn);
    return signIn;
  }

  function issueToken(signIn: SignIn, audience: Audience): IssuedToken {
    signIn.last_token += 1;
    const claims: Claims = {
      aud: audience,
      user_id: signIn.user_id,
      sign_in_id: signIn.sign_in_id,
      number: signIn.last_token,
      exp: Math.floor(state.now() / 1000) + TOKEN_SECONDS,
    };
    return { access_token: signJwt(claims, key), expires_in: TOKEN_SECONDS };
  }

  /** What a token stands for, unless it is forged, expired or void. */
  function readToken(token: string, audience: Audience): ValidToken | undefined {
    const claims = readJwt(token, key) as Claims | undefined;
    const signIn = signIns.get(claims?.sign_in_id ?? '');
    if (!claims || !signIn || claims.aud !== audience) return undefined;

    const expiresAt = claims.exp * 1000;
    const isExpired = audience === 'kelvane' && claims.number < signIn.first_valid_token;
    return isExpired || expiresAt <= state.now() ? undefined : { signIn, expiresAt };
  }

  /** A fresh refresh token. Its first use voids the one before it: until then, nobody may have received it. */
  function issueRefreshToken(signIn: SignIn): string {
    const secret = randomBytes(32).toString('base64url');
    signIn.refresh_hashes = [...(signIn.refresh_hashes ?? []), hashOf(secret)];
    return `${signIn.sign_in_id}.${secret}`;
  }

  /**
   * The sign-in of a refresh token. One that was void already may have been stolen, so
   * nobody keeps the sign-in then.
   */
  function ofRefreshToken(token: string): SignIn | undefined {
    const [signInId = '', secret = ''] = token.split('.');
    const signIn = signIns.get(signInId);
    if (!signIn) return undefined;
    const hash = hashOf(secret);
    const [usedLast, ...unused] = signIn.refresh_hashes ?? [];
    if (hash === usedLast) return signIn;
    if (unused.includes(hash)) {
      signIn.refresh_hashes = [hash];
      return signIn;
    }
    signIns.delete(signInId);
    return undefined;
  }

  /** Lets every API token issued so far count as expired; refreshing still works. */
  function expireTokens(userId?: string): void {
    for (const signIn of signIns.values()) {
      if (userId && signIn.user_id !== userId) continue;
      signIn.first_valid_token = signIn.last_token + 1;
    }
  }

  return {
    start,
    end: (signIn: SignIn) => void signIns.delete(signIn.sign_in_id),
    issueToken,
    readToken,
    issueRefreshToken,
    ofRefreshToken,
    expireTokens,
  };
}

export type SignIns = ReturnType<typeof createSignIns>;

function hashOf(secret: string): string {
  return createHash('sha256').update(secret).digest('base64url');
}
