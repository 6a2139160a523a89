/*
 * Runs the fixed sign-in with the clock held at 1,000 ms, then checks which user id comes out of
 * three shapes of token.
 */
import { expect, it, vi } from 'vitest';
import { createFixedTokenAuth } from './fixedTokenAuth.ts';

it('signs in and out with its one token', async () => {
  const onChange = vi.fn();
  const auth = createFixedTokenAuth('dev.u7', onChange, () => 1_000);
  // The clock's 1,000 plus a life of 3,600,000 ms gives 3,601,000.
  const token = { access_token: 'dev.u7', expires_at: 3_601_000, user_id: 'u7' };
  expect([await auth.restore(), await auth.getToken(true)]).toEqual([true, token]);

  await auth.signOut();
  expect([auth.signedIn, await auth.getToken()]).toEqual([false, null]);
  expect(await auth.startLogin()).toEqual({ ok: true, userId: 'u7' });
  expect(onChange.mock.calls).toEqual([[false], [true]]);
});

// The middle part `b` holds no claims, so what follows the first dot counts.
it.each([
  { token: `h.${Buffer.from('{"user_id":"u1"}').toString('base64url')}.s`, userId: 'u1' },
  { token: 'a.b.c', userId: 'b.c' },
  { token: 'plain', userId: 'plain' },
])('takes $userId for the user of $token', async ({ token, userId }) => {
  const auth = createFixedTokenAuth(token, () => {});
  expect(await auth.getToken()).toMatchObject({ user_id: userId });
});
