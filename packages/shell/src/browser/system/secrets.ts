import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { Secrets } from '../../system.ts';

const ALGORITHM = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Where the key is kept. Stores limit an entry's size, so the secrets themselves stay outside. */
export interface KeyEntry {
  getPassword: () => Promise<string | null | undefined>;
  setPassword: (password: string) => Promise<void>;
}

export async function systemKeyEntry(
  appId: string,
): Promise<KeyEntry & { deletePassword: () => Promise<boolean> }> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // The other store of Linux, the kernel's, forgets everything with the next start of the computer.
  return new AsyncEntry(appId, 'encryption-key', { linux: { store: 'secret-service' } });
}

/** Encrypts by one random key in the system's key store, made at the first use. */
export function createSecrets(openEntry: () => Promise<KeyEntry>): Secrets {
  let key: Promise<Buffer> | null = null;

  async function readKey(): Promise<Buffer> {
    const store = await openEntry();
    const known = await store.getPassword();
    if (known) return Buffer.from(known, 'base64');
    const fresh = randomBytes(KEY_BYTES);
    await store.setPassword(fresh.toString('base64'));
    return fresh;
  }

  async function getKey(): Promise<Buffer> {
    key ??= readKey();
    try {
      return await key;
    } catch (error) {
      // The user may unlock the store before the next attempt.
      key = null;
      throw error;
    }
  }

  return {
    async available() {
      try {
        await getKey();
        return true;
      } catch {
        return false;
      }
    },
    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(ALGORITHM, await getKey(), nonce);
      const encrypted = [cipher.update(text, 'utf8'), cipher.final()];
      return Buffer.concat([nonce, cipher.getAuthTag(), ...encrypted]);
    },
    async decrypt(data) {
      const tagEnd = NONCE_BYTES + TAG_BYTES;
      const decipher = createDecipheriv(ALGORITHM, await getKey(), data.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(data.subarray(NONCE_BYTES, tagEnd));
      return decipher.update(data.subarray(tagEnd), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}
