import { STORAGE_NAMESPACES, type PlatformStorage } from '@qd/core/platform/storage.ts';

/** Where a storage keeps its values. */
export interface StorageBackend extends Pick<PlatformStorage, 'get' | 'set' | 'delete' | 'keys'> {
  readonly persistent: boolean;
}

/** Keeps copies in memory, as a database would. */
export function createMemoryStorage(): StorageBackend {
  const areas = new Map<string, Map<string, unknown>>(
    STORAGE_NAMESPACES.map((namespace) => [namespace, new Map()]),
  );

  function area(namespace: string): Map<string, unknown> {
    const values = areas.get(namespace);
    if (!values) throw new Error(`There is no storage area ${namespace}.`);
    return values;
  }

  return {
    persistent: false,
    get: async (namespace, key) => structuredClone(area(namespace).get(key)),
    set: async (namespace, key, value) => {
      area(namespace).set(key, structuredClone(value));
    },
    delete: async (namespace, key) => area(namespace).delete(key),
    keys: async (namespace) => [...area(namespace).keys()],
  };
}
