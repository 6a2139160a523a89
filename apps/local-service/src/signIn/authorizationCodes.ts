import { createHash } from 'node:crypto';
import { createTickets } from './tickets.ts';

/** What the user agreed to in the browser, until the app fetches its tokens for it. */
export interface Grant {
  userId: string;
  deviceId: string;
  redirectUri: string;
  /** SHA-256 of the verifier that only the asking app knows. */
  challenge: string;
}

export interface Redemption {
  code: string;
  verifier: string;
  redirectUri: string;
  deviceId: string;
}

/** Codes that travel through the browser's address bar: good once, and only for who asked. */
export function createAuthorizationCodes({ now }: { now: () => number }) {
  const grants = createTickets<Grant>({ now, lifetimeMs: 60_000 });

  function redeem({ code, verifier, redirectUri, deviceId }: Redemption): Grant | undefined {
    const grant = grants.redeem(code);
    const isGood =
      grant?.redirectUri === redirectUri &&
      grant.deviceId === deviceId &&
      grant.challenge === createHash('sha256').update(verifier).digest('base64url');
    return isGood ? grant : undefined;
  }

  return { issue: grants.issue, redeem };
}

export type AuthorizationCodes = ReturnType<typeof createAuthorizationCodes>;
