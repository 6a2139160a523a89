import { isRecord, parseJson } from '@qd/core/json.ts';

/** Whose token it is, as the token itself says. */
export function jwtUserId(token: string): string | undefined {
  const payload = Buffer.from(token.split('.')[1] ?? '', 'base64url').toString();
  const claims = parseJson(payload);
  const userId = isRecord(claims) ? claims.user_id : undefined;
  return typeof userId === 'string' && userId !== '' ? userId : undefined;
}
