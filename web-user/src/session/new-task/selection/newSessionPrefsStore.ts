import { createListeners, type Listeners } from '@qd/core/listeners.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { migrateRunWhere, parseNewSessionPrefs, type NewSessionPrefs } from './newSessionPrefs.ts';

const prefsKey = (userId: string) => `qd.newSession.prefs.${userId}`;
const runWhereKey = (userId: string) => `qd.newTask.runWhere.${userId}`;

/**
 * What each user chose last for new tasks. Reads and writes of one user follow each other, so that
 * no change is lost under another.
 */
export interface NewSessionPrefsStore {
  read: (userId: string) => Promise<NewSessionPrefs>;
  /** Changes the fields that `changes` has; an unset one is forgotten. Never fails. */
  write: (userId: string, changes: NewSessionPrefs) => Promise<void>;
  set: <Field extends keyof NewSessionPrefs>(
    userId: string,
    field: Field,
    value: NewSessionPrefs[Field],
  ) => Promise<void>;
  /** Tells each record once it is stored. Returns the removal of the listener. */
  subscribe: (userId: string, listener: (prefs: NewSessionPrefs) => void) => () => void;
}

/** The one store of a platform's storage. */
export const newSessionPrefsStoreOf = onePer(createNewSessionPrefsStore);

export function createNewSessionPrefsStore(storage: PlatformStorage): NewSessionPrefsStore {
  const lastOfUser = new Map<string, Promise<unknown>>();
  const listenersOfUser = new Map<string, Listeners<NewSessionPrefs>>();

  function inTurn<Result>(userId: string, run: () => Promise<Result>): Promise<Result> {
    const result = (lastOfUser.get(userId) ?? Promise.resolve()).then(run);
    const settled = result.catch(() => undefined);
    lastOfUser.set(userId, settled);
    void settled.then(() => {
      if (lastOfUser.get(userId) === settled) lastOfUser.delete(userId);
    });
    return result;
  }

  const load = (key: string) => storage.get('prefs', key).catch(() => undefined);

  async function save(userId: string, prefs: NewSessionPrefs): Promise<boolean> {
    try {
      await storage.set('prefs', prefsKey(userId), prefs);
      return true;
    } catch {
      // What was stored before counts again after a restart.
      return false;
    }
  }

  async function current(userId: string): Promise<NewSessionPrefs> {
    const prefs = parseNewSessionPrefs(await load(prefsKey(userId)));
    if (prefs.host) return prefs;
    const host = migrateRunWhere(await load(runWhereKey(userId)));
    if (!host) return prefs;
    const merged = { ...prefs, host };
    await save(userId, merged);
    return merged;
  }

  async function change(userId: string, changes: NewSessionPrefs): Promise<void> {
    const prefs = parseNewSessionPrefs({ ...(await current(userId)), ...changes });
    if (await save(userId, prefs)) listenersOfUser.get(userId)?.emit(prefs);
  }

  const write: NewSessionPrefsStore['write'] = async (userId, changes) => {
    if (!userId || Object.keys(changes).length === 0) return;
    await inTurn(userId, () => change(userId, changes));
  };

  return {
    read: async (userId) => (userId ? inTurn(userId, () => current(userId)) : {}),
    write,
    set: (userId, field, value) => write(userId, { [field]: value }),
    subscribe(userId, listener) {
      const listeners = listenersOfUser.get(userId) ?? createListeners<NewSessionPrefs>();
      listenersOfUser.set(userId, listeners);
      return listeners.add(listener);
    },
  };
}
