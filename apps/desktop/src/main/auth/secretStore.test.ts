/*
 * Checks the encrypted file store on a real temporary folder, with a fake system whose key store
 * can be switched off. The first group covers order, file modes and the difference between a
 * secret that is lost and one that is out of reach for now. The second pairs the store with
 * `signInCipher` to see when a key in a file may stand in for the key store.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeSystem } from '@qd/shell/testing/fakeSystem.ts';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { createFileSecretStore, SecretUnavailable, SecretUnreadable } from './secretStore.ts';
import { signInCipher } from './signInCipher.ts';
import { OWNER_ONLY } from '../testing/ownerOnly.ts';

let root: string;
let folder: string;
let file: string;
beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'qd-secret-'));
  // Left uncreated, so the first `set` has to make it.
  folder = path.join(root, 'auth');
  file = path.join(folder, 'refresh-token');
});
afterEach(() => rm(root, { recursive: true }));

function setUp() {
  const system = createFakeSystem(() => {});
  return { system, store: createFileSecretStore(folder, system.secrets) };
}

describe('the secret store', () => {
  it('runs its operations in their order, and never writes in the clear', async () => {
    const { store } = setUp();
    // All four start without waiting for each other, so only the store's own queue makes the first
    // read see no file and the last one see `second`.
    const [before, , , after] = await Promise.all([
      store.get(),
      store.set('first'),
      store.set('second'),
      store.get(),
    ]);
    expect([before, after]).toEqual([null, 'second']);
    expect((await readFile(file)).toString()).not.toContain('second');
    // The listing also shows that no temporary copy stays behind. The mask keeps just the
    // permission bits of the mode.
    expect([await readdir(folder), (await stat(file)).mode & 0o777]).toEqual([
      ['refresh-token'],
      OWNER_ONLY,
    ]);

    await store.delete();
    await store.delete();
    expect(await store.get()).toBeNull();
  });

  it('keeps the old secret when the system can’t encrypt, and reads it later', async () => {
    const { system, store } = setUp();
    await store.set('old');
    // The refusal comes before anything is written, so the old file survives. Reading must report
    // `SecretUnavailable`, because `restore` in token custody deletes the file on
    // `SecretUnreadable`.
    system.hasKeyStore = false;
    await expect(store.set('new')).rejects.toThrow('系统加密不可用，登录凭据不落盘');
    await expect(store.get()).rejects.toThrow(SecretUnavailable);

    system.hasKeyStore = true;
    expect(await store.get()).toBe('old');
    expect(await readdir(folder)).toEqual(['refresh-token']);
  });

  it('tells a damaged file from one that can’t be read now', async () => {
    const { system, store } = setUp();
    await store.set('secret');
    // Both texts decrypt well and fail on the format alone: the first has nothing after the
    // prefix, the second lacks the prefix.
    for (const text of ['qd1:', 'other:secret']) {
      await writeFile(file, await system.secrets.encrypt(text));
      await expect(store.get()).rejects.toThrow(SecretUnreadable);
    }
    await writeFile(file, 'random bytes');
    await expect(store.get()).rejects.toThrow(SecretUnreadable);

    await rm(file);
    // The name `.` makes the path the folder itself. Reading a folder fails with something other
    // than `ENOENT`, so it counts as neither missing nor damaged.
    await expect(createFileSecretStore(folder, system.secrets, '.').get()).rejects.toThrow(
      SecretUnavailable,
    );
  });
});

describe('without a key store', () => {
  const local = { apiBase: 'http://localhost:5173', gatewayBase: 'http://127.0.0.1:5173/gateway' };

  function cipherFor(isPackaged: boolean, site: typeof local) {
    const { system } = setUp();
    system.hasKeyStore = false;
    const keyFile = path.join(root, 'key');
    return signInCipher({ secrets: system.secrets, isPackaged, site, keyFile });
  }

  it('a run from source against a local service keeps its sign-in over a restart', async () => {
    await createFileSecretStore(folder, cipherFor(false, local)).set('secret');
    // Latin-1 turns each byte into one character, so encrypted bytes can be searched as text.
    expect((await readFile(file)).toString('latin1')).not.toContain('secret');
    // A new store and cipher share only the files with the first pair, as after a restart.
    expect(await createFileSecretStore(folder, cipherFor(false, local)).get()).toBe('secret');

    // Decryption never makes a new key, so the loss of the old one shows as an unreadable secret.
    await rm(path.join(root, 'key'));
    const store = createFileSecretStore(folder, cipherFor(false, local));
    await expect(store.get()).rejects.toThrow(SecretUnreadable);
  });

  // Each case breaks one condition of `signInCipher`, which then hands back the system's own
  // secrets. The second host merely begins with `localhost`, and the name must match as a whole.
  it.each([
    { why: 'a packaged app', isPackaged: true, site: local },
    {
      why: 'a gateway elsewhere',
      isPackaged: false,
      site: { ...local, gatewayBase: 'https://localhost.evil.test' },
    },
  ])('$why keeps none', async ({ isPackaged, site }) => {
    expect(await cipherFor(isPackaged, site).available()).toBe(false);
  });
});
