/*
 * Runs the encryption against a key store held in memory. One entry handed to two instances plays
 * a restart, and a fresh entry gives a foreign key.
 */
import { expect, it } from 'vitest';
import { createSecrets, type KeyEntry } from './secrets.ts';

function fakeEntry(): KeyEntry {
  let password: string | null = null;
  return {
    getPassword: async () => password,
    setPassword: async (next) => {
      password = next;
    },
  };
}

it('keeps one key for all starts, and tells altered data and foreign keys', async () => {
  const entry = fakeEntry();
  const first = createSecrets(async () => entry);
  // Both calls start before a key exists and must share one. Their nonces differ, so equal texts
  // give unequal data.
  const [data, other] = await Promise.all([first.encrypt('令牌'), first.encrypt('令牌')]);
  expect(data).not.toEqual(other);

  const afterRestart = createSecrets(async () => entry);
  expect(await afterRestart.decrypt(data)).toBe('令牌');
  await expect(afterRestart.decrypt(data.with(-1, data.at(-1)! ^ 1))).rejects.toThrow();
  // Three bytes can't even hold the nonce and tag, which take 28.
  await expect(afterRestart.decrypt(new Uint8Array(3))).rejects.toThrow();
  await expect(createSecrets(async () => fakeEntry()).decrypt(data)).rejects.toThrow();
});

it('has no key of its own where the system has no store, and looks again later', async () => {
  let isLocked = true;
  const entry = fakeEntry();
  const secrets = createSecrets(async () => {
    if (isLocked) throw new Error('No key store.');
    return entry;
  });
  expect(await secrets.available()).toBe(false);
  await expect(secrets.encrypt('x')).rejects.toThrow('No key store.');
  // The failed attempt must not be remembered, so the same instance now gets its key.
  isLocked = false;
  expect(await secrets.available()).toBe(true);
});
