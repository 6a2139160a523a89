import { randomBytes } from 'node:crypto';
import { chmod, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { createOrder } from '@qd/core/inOrder.ts';
import { replaceFile } from '@qd/shell/replaceFile.ts';
import type { Secrets } from '@qd/shell/system.ts';

export interface SecretStore {
  /** Null without a file. Fails with `SecretUnreadable` or `SecretUnavailable`. */
  get: () => Promise<string | null>;
  set: (value: string) => Promise<void>;
  delete: () => Promise<void>;
}

/** The file's content is lost for good, for instance after the app's signature changed. */
export class SecretUnreadable extends Error {
  override name = 'SecretUnreadable';

  constructor(options: ErrorOptions) {
    super('本机保存的登录凭据无法解密', options);
  }
}

/** The file can't be read now. A later attempt may succeed. */
export class SecretUnavailable extends Error {
  override name = 'SecretUnavailable';

  constructor(options: ErrorOptions) {
    super('本机保存的登录凭据暂时读不了', options);
  }
}

/** Tells, after decryption, a whole file from a damaged one. */
const PREFIX = 'qd1:';

/** Keeps one secret in an encrypted file, never in the clear. Its operations run in their order. */
export function createFileSecretStore(
  folder: string,
  cipher: Secrets,
  name = 'refresh-token',
): SecretStore {
  const file = path.join(folder, name);
  const inOrder = createOrder();

  async function read(): Promise<string | null> {
    let data: Uint8Array;
    try {
      data = await readFile(file);
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code === 'ENOENT') return null;
      throw new SecretUnavailable({ cause });
    }
    if (!(await cipher.available())) {
      throw new SecretUnavailable({ cause: new Error('系统加密不可用') });
    }

    const text = await cipher.decrypt(data).catch((cause: unknown) => {
      throw new SecretUnreadable({ cause });
    });
    if (!text.startsWith(PREFIX) || text === PREFIX) {
      throw new SecretUnreadable({ cause: new Error('格式不对') });
    }
    return text.slice(PREFIX.length);
  }

  async function write(value: string): Promise<void> {
    if (!(await cipher.available())) throw new Error('系统加密不可用，登录凭据不落盘');
    const data = await cipher.encrypt(PREFIX + value);

    await mkdir(folder, { recursive: true, mode: 0o700 });
    await chmod(folder, 0o700);
    const copy = `${file}.${randomBytes(6).toString('hex')}.tmp`;
    try {
      await writeFile(copy, data, { mode: 0o600, flush: true });
      replaceFile(copy, file);
    } catch (error) {
      // What counts is why the new text could not be stored.
      await rm(copy, { force: true }).catch(() => {});
      throw error;
    }
  }

  return {
    get: () => inOrder(read),
    set: (value) => inOrder(() => write(value)),
    delete: () => inOrder(() => rm(file, { force: true })),
  };
}
