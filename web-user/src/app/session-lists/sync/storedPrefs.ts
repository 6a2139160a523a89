import type { PlatformStorage } from '@qd/core/platform/storage.ts';

/** The sidebar's values on this computer. Nothing here rejects: without a storage all still works. */
export interface StoredPrefs {
  /** Undefined when there is none, and when it can't be read. */
  read: (key: string) => Promise<unknown>;
  /** False after a failed read: what may still be there must not be written over. */
  isReadable: (key: string) => boolean;
  write: (key: string, value: unknown) => Promise<void>;
}

export function createStoredPrefs(storage: Pick<PlatformStorage, 'get' | 'set'>): StoredPrefs {
  const readable = new Set<string>();
  return {
    async read(key) {
      try {
        const value = await storage.get('prefs', key);
        readable.add(key);
        return value;
      } catch {
        readable.delete(key);
        return undefined;
      }
    },
    isReadable: (key) => readable.has(key),
    async write(key, value) {
      // What can't be kept is true until the page closes.
      if (readable.has(key)) await storage.set('prefs', key, value).catch(() => undefined);
    },
  };
}
