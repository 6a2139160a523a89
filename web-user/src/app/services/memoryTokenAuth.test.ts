import { beforeEach, expect, it, vi } from 'vitest';
import {
  clearWebAuth,
  getWebToken,
  setCookieSession,
  setWebToken,
} from '../platform/auth/webAuthStore.ts';
import { createMemoryTokenAuth } from './memoryTokenAuth.ts';

beforeEach(clearWebAuth);

it('renews a cookie session, and forgets a refused token that has none', async () => {
  const session = { check: vi.fn(), refresh: async () => true, expire: vi.fn(), logout: vi.fn() };
  const auth = createMemoryTokenAuth(session);
  setWebToken({ access_token: 'a', expires_at: Infinity, user_id: 'u1' });

  expect(await auth.refresh()).toBe(false);
  expect(getWebToken()).toBeNull();
  auth.onUnauthenticated();
  expect(session.expire).not.toHaveBeenCalled();

  setCookieSession({ user_id: 'u1', display_name: 'Ann' });
  expect(await auth.refresh()).toBe(true);
  auth.onUnauthenticated();
  expect(session.expire).toHaveBeenCalledOnce();
});
