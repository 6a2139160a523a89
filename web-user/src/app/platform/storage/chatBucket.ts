import type { PlatformStorage, StorageNamespace } from '@qd/core/platform/storage.ts';
import { createPlatformStorage } from './platformStorage.ts';

/** A part of the page's storage that can be removed with its files. Not every browser has them. */
interface StorageBuckets {
  open: (name: string) => Promise<{ indexedDB: IDBFactory }>;
  delete: (name: string) => Promise<void>;
}

const NAME = 'chats';

/**
 * Keeps chats in a bucket of their own. What a database deletes stays readable in its files for weeks, and a
 * user's chats have to go with the user.
 */
export function withChatBucket(
  storage: PlatformStorage,
  buckets = (navigator as { storageBuckets?: StorageBuckets }).storageBuckets,
): PlatformStorage {
  if (!buckets) return storage;
  const chats = createPlatformStorage({
    indexedDB: async () => (await buckets.open(NAME)).indexedDB,
  });
  const areaOf = (namespace: StorageNamespace) => (namespace === 'sessionCache' ? chats : storage);
  return {
    ...storage,
    get: (namespace, key) => areaOf(namespace).get(namespace, key),
    set: (namespace, key, value) => areaOf(namespace).set(namespace, key, value),
    delete: (namespace, key) => areaOf(namespace).delete(namespace, key),
    keys: (namespace) => areaOf(namespace).keys(namespace),
    async erase(namespace) {
      // Whoever still uses it gets a new one.
      if (namespace === 'sessionCache') await buckets.delete(NAME);
    },
  };
}
