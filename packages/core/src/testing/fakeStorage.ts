import type { PlatformStorage, StorageNamespace } from '../platform/storage.ts';

export interface FakeStorage extends PlatformStorage {
  /** What is stored in one namespace, by key. */
  dump: (namespace: StorageNamespace) => Record<string, unknown>;
}

/** The page's storage in memory, with values copied both ways. */
export function createFakeStorage(
  stored: Partial<Record<StorageNamespace, Record<string, unknown>>> = {},
): FakeStorage {
  const values = new Map<string, Map<string, unknown>>(
    Object.entries(stored).map(([name, entries]) => [name, new Map(Object.entries(entries))]),
  );
  const read = (namespace: string) => values.get(namespace) ?? new Map<string, unknown>();

  return {
    get: async (namespace, key) => structuredClone(read(namespace).get(key)),
    async set(namespace, key, value) {
      values.set(namespace, read(namespace).set(key, structuredClone(value)));
    },
    async delete(namespace, key) {
      read(namespace).delete(key);
    },
    keys: async (namespace) => [...read(namespace).keys()],
    isPersistent: async () => true,
    dump: (namespace) => Object.fromEntries(read(namespace)),
  };
}
