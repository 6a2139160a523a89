import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Proves at the code exchange that the same program began the sign-in. */
export function createPkce(): { verifier: string; challenge: string } {
  const verifier = randomBase64Url();
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}

export function randomBase64Url(bytes = 32): string {
  return randomBytes(bytes).toString('base64url');
}

/** Takes as long for a nearly right text as for a wrong one. */
export function constantTimeEqual(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
