import type { PlatformStorage, StorageNamespace } from '../platform/storage.ts';

/** Where "prefs" names the user whose unsent messages, sessions and drafts are stored locally. */
export const SESSION_DATA_OWNER_KEY = 'sessionDataOwner';
/** The owner of data that nobody may see any more. */
const SESSION_DATA_REVOKED = '';

/**
 * Wipes the local session data because the service has revoked this device. Attempts every part, then
 * rejects with the first failure.
 */
export async function clearRevokedSessionData(storage: PlatformStorage): Promise<void> {
  await allOrFirstFailure([
    storage.set('prefs', SESSION_DATA_OWNER_KEY, SESSION_DATA_REVOKED),
    clearNamespace(storage, 'outbox'),
    clearNamespace(storage, 'sessionCache'),
  ]);
}

export async function clearNamespace(
  storage: PlatformStorage,
  namespace: StorageNamespace,
): Promise<void> {
  await deleteAll(storage, namespace, await storage.keys(namespace));
  await storage.erase?.(namespace);
}

export async function deleteAll(
  storage: PlatformStorage,
  namespace: StorageNamespace,
  keys: readonly string[],
): Promise<void> {
  await allOrFirstFailure(keys.map((key) => storage.delete(namespace, key)));
}

/** Unlike `Promise.all` it waits for the others when one has failed. */
async function allOrFirstFailure(work: readonly Promise<unknown>[]): Promise<void> {
  await Promise.allSettled(work);
  await Promise.all(work);
}
