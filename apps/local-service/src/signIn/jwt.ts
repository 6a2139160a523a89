import { createHmac, timingSafeEqual } from 'node:crypto';

const HEADER = encode({ alg: 'HS256', typ: 'JWT' });

export function signJwt(claims: object, key: string): string {
  const content = `${HEADER}.${encode(claims)}`;
  return `${content}.${signatureOf(content, key)}`;
}

/** The claims of a token that this key signed; who calls looks at their expiry. */
export function readJwt(token: string, key: string): unknown {
  const end = token.lastIndexOf('.');
  const expected = Buffer.from(signatureOf(token.slice(0, Math.max(end, 0)), key));
  const given = Buffer.from(token.slice(end + 1));
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined;

  const claims = token.split('.')[1] ?? '';
  return JSON.parse(Buffer.from(claims, 'base64url').toString());
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}

function signatureOf(content: string, key: string): string {
  return createHmac('sha256', key).update(content).digest('base64url');
}
