import { STORAGE_NAMESPACES, type StorageNamespace } from '@qd/core/platform/storage.ts';
import type { StorageBackend } from './backend.ts';

const DB_VERSION = 1;

/**
 * Opens the page's database, with one object store for each area. Fails when it takes too long; a
 * database that opens after that is closed again. `onGone` is called when an open one goes away.
 */
export function openPlatformDb(
  factory: IDBFactory,
  name: string,
  timeoutMs: number,
  onGone: () => void,
): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    let timedOut = false;
    const timer = setTimeout(() => {
      timedOut = true;
      reject(new Error('IndexedDB 打开超时'));
    }, timeoutMs);

    open(DB_VERSION);

    function open(version?: number): void {
      const request = factory.open(name, version);
      request.addEventListener('upgradeneeded', () => {
        const existing = request.result.objectStoreNames;
        for (const namespace of STORAGE_NAMESPACES) {
          if (!existing.contains(namespace)) request.result.createObjectStore(namespace);
        }
      });
      request.addEventListener('success', () => take(request.result));
      request.addEventListener('error', () => {
        // A newer app has been here. Its database is good for this one as it is.
        if (request.error?.name === 'VersionError' && version !== undefined) {
          open();
          return;
        }
        clearTimeout(timer);
        reject(request.error ?? new Error('IndexedDB 打开失败'));
      });
    }

    function take(database: IDBDatabase): void {
      clearTimeout(timer);
      if (timedOut) {
        database.close();
        return;
      }
      // Another page wants a newer version, which this connection would hold up.
      database.addEventListener('versionchange', () => {
        database.close();
        onGone();
      });
      database.addEventListener('close', onGone);
      resolve(database);
    }
  });
}

export function createDbStorage(database: IDBDatabase): StorageBackend {
  function read(namespace: StorageNamespace): IDBObjectStore {
    return database.transaction(namespace).objectStore(namespace);
  }

  async function write<Result>(
    namespace: StorageNamespace,
    change: (store: IDBObjectStore) => Result,
  ): Promise<Result> {
    const transaction = database.transaction(namespace, 'readwrite');
    const result = change(transaction.objectStore(namespace));
    // A page that is about to go doesn't live to see the change done, without which nothing is kept.
    transaction.commit();
    await transactionDone(transaction);
    return result;
  }

  return {
    persistent: true,
    get: async (namespace, key) => requestResult<unknown>(read(namespace).get(key)),
    set: (namespace, key, value) => write(namespace, (store) => void store.put(value, key)),
    async delete(namespace, key) {
      const count = await write(namespace, (store) => {
        const before = store.count(key);
        store.delete(key);
        return before;
      });
      return count.result > 0;
    },
    keys: async (namespace) => (await requestResult(read(namespace).getAllKeys())).map(String),
  };
}

function requestResult<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}

function transactionDone(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve());
    // An error aborts the transaction, and only then is its cause known.
    transaction.addEventListener('abort', () =>
      reject(transaction.error ?? new Error('IndexedDB 事务失败')),
    );
  });
}
