import { createHash, randomBytes } from 'node:crypto';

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

const LIFETIME_MS = 60_000;

/** Codes that travel through the browser's address bar: good once, and only for who asked. */
export function createAuthorizationCodes({ now }: { now: () => number }) {
  const grants = new Map<string, Grant & { expiresAt: number }>();

  function issue(grant: Grant): string {
    const code = randomBytes(24).toString('base64url');
    grants.set(code, { ...grant, expiresAt: now() + LIFETIME_MS });
    return code;
  }

  function redeem({ code, verifier, redirectUri, deviceId }: Redemption): Grant | undefined {
    const grant = grants.get(code);
    grants.delete(code);
    const isGood =
      grant !== undefined &&
      grant.expiresAt > now() &&
      grant.redirectUri === redirectUri &&
      grant.deviceId === deviceId &&
      grant.challenge === createHash('sha256').update(verifier).digest('base64url');
    return isGood ? grant : undefined;
  }

  return { issue, redeem };
}

export type AuthorizationCodes = ReturnType<typeof createAuthorizationCodes>;
