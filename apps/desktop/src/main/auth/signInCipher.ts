import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Secrets } from '@qd/shell/system.ts';
import { writeStateFile } from '../stateFile.ts';

export interface SignInCipherOptions {
  secrets: Secrets;
  isPackaged: boolean;
  site: { apiBase: string; gatewayBase: string };
  /** Where a development machine without a key store keeps its key. */
  keyFile: string;
}

/**
 * What encrypts the saved sign-in: the system's key store. Many a development machine has none. A
 * run from source against a service on this same computer then uses a key in a file; no other may.
 */
export function signInCipher({ secrets, isPackaged, site, keyFile }: SignInCipherOptions): Secrets {
  if (isPackaged || !isLoopback(site.apiBase) || !isLoopback(site.gatewayBase)) return secrets;

  const choose = async (): Promise<Pick<Secrets, 'encrypt' | 'decrypt'>> =>
    (await secrets.available()) ? secrets : fileKeyCipher(keyFile);
  return {
    available: async () => true,
    encrypt: async (text) => (await choose()).encrypt(text),
    decrypt: async (data) => (await choose()).decrypt(data),
  };
}

const ALGORITHM = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

function fileKeyCipher(keyFile: string): Pick<Secrets, 'encrypt' | 'decrypt'> {
  const readKey = async (): Promise<Buffer> => Buffer.from(await readFile(keyFile, 'utf8'), 'hex');

  async function makeKey(): Promise<Buffer> {
    const key = randomBytes(32);
    await writeStateFile(keyFile, key.toString('hex'));
    return key;
  }

  return {
    async encrypt(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv(ALGORITHM, await readKey().catch(makeKey), iv);
      const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), data]);
    },
    async decrypt(data) {
      const tagEnd = IV_BYTES + TAG_BYTES;
      const decipher = createDecipheriv(ALGORITHM, await readKey(), data.subarray(0, IV_BYTES));
      decipher.setAuthTag(data.subarray(IV_BYTES, tagEnd));
      const text = Buffer.concat([decipher.update(data.subarray(tagEnd)), decipher.final()]);
      return text.toString('utf8');
    },
  };
}

function isLoopback(address: string): boolean {
  const host = URL.parse(address)?.hostname ?? '';
  return host === 'localhost' || host === '[::1]' || /^127(?:\.\d+){3}$/.test(host);
}
