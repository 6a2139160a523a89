import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import {
  pageLocalStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';
import { createLatestWinsQueue } from './latestWinsQueue.ts';
import { readSetting, writeSettings } from './userConfig.ts';

/** What the user has chosen for the interface. */
export interface Preferences {
  /** What agents of new tasks may do without asking. */
  permission: PermissionMode;
  // Which notifications to show.
  browser: boolean;
  done: boolean;
  attention: boolean;
  error: boolean;
}

export interface PreferencesState {
  preferences: Preferences;
  /** They are gone with the page. */
  storageFailed: boolean;
  /** The permission couldn't be sent to the service, for the user's other devices. */
  syncFailed: boolean;
}

export interface PreferencesStore extends Store<PreferencesState> {
  update: (changes: Partial<Preferences>) => void;
  /** Brings this page and the service to the same permission. Never rejects. */
  sync: () => Promise<void>;
  /** Takes over what the user changes in other windows. Returns the end of it. */
  followOthers: () => () => void;
}

/** The stored form. Its permission may not have reached the service yet. */
interface StoredPreferences extends Preferences {
  permissionUnsynced?: true;
}

const DEFAULTS: Preferences = {
  permission: 'full',
  browser: true,
  done: true,
  attention: true,
  error: true,
};
const SWITCHES = ['browser', 'done', 'attention', 'error'] as const;

const keyOf = (userId: string) => `qd.preferences.${userId}`;

export function readPreferences(userId: string): Preferences {
  const { permissionUnsynced: _unsynced, ...preferences } = parseStored(readText(userId));
  return preferences;
}

/** One user's preferences. Without `call`, the permission stays on this computer. */
export function createPreferencesStore(
  userId: string,
  call: ApiClient['call'] | undefined,
): PreferencesStore {
  const { permissionUnsynced, ...stored } = parseStored(readText(userId));
  const store = createStore<PreferencesState>({
    preferences: stored,
    storageFailed: false,
    syncFailed: false,
  });
  let isUnsynced = permissionUnsynced === true;
  let hasChosen = false;

  const send = createLatestWinsQueue(async (mode: PermissionMode) => {
    if (call) await writeSettings(call, userId, { default_permission_mode: mode });
  });

  function write(): void {
    const record: StoredPreferences = { ...store.getState().preferences };
    if (isUnsynced) record.permissionUnsynced = true;
    const isWritten = writeLocalStorage(pageLocalStorage(), keyOf(userId), JSON.stringify(record));
    store.setState({ storageFailed: !isWritten });
  }

  async function sendPermission(): Promise<void> {
    const { permission } = store.getState().preferences;
    store.setState({ syncFailed: false });
    const outcome = await send(permission).catch(() => 'failed' as const);
    // A newer choice is on its way, and its outcome is what counts.
    if (permission !== store.getState().preferences.permission) return;
    if (outcome === 'failed') store.setState({ syncFailed: true });
    if (outcome !== 'saved') return;
    isUnsynced = false;
    write();
    store.setState({ syncFailed: false });
  }

  function update(changes: Partial<Preferences>): void {
    const { preferences } = store.getState();
    const next = { ...preferences, ...changes };
    const isOtherPermission = next.permission !== preferences.permission;
    store.setState({ preferences: next });
    if (isOtherPermission) {
      hasChosen = true;
      isUnsynced = call !== undefined;
    }
    write();
    if (isOtherPermission && call) void sendPermission();
  }

  async function sync(): Promise<void> {
    if (!call) return;
    if (isUnsynced) {
      await sendPermission();
      return;
    }
    // Without an answer, this computer's own choice serves.
    const permission = await readSetting(call, userId, 'default_permission_mode').catch(
      () => undefined,
    );
    if (hasChosen || !isPermissionMode(permission)) return;
    store.setState(({ preferences }) =>
      preferences.permission === permission ? {} : { preferences: { ...preferences, permission } },
    );
  }

  function followOthers(): () => void {
    function adopt({ key, newValue }: StorageEvent): void {
      if (key !== keyOf(userId) || newValue === null) return;
      const { permissionUnsynced: isChoice, permission, ...switches } = parseStored(newValue);
      isUnsynced = isChoice === true;
      hasChosen ||= isUnsynced;
      store.setState(({ preferences }) => ({
        // Unless it was chosen just now, the other window may know less of it than this one.
        preferences: { ...preferences, ...switches, ...(isChoice && { permission }) },
      }));
    }
    window.addEventListener('storage', adopt);
    return () => window.removeEventListener('storage', adopt);
  }

  return { ...store, update, sync, followOthers };
}

const readText = (userId: string) => readLocalStorage(pageLocalStorage(), keyOf(userId)) ?? '';

function parseStored(text: string): StoredPreferences {
  const stored = parseJson(text);
  if (!isRecord(stored)) return DEFAULTS;

  const { permission, waiting, completed, permissionUnsynced } = stored;
  return {
    ...DEFAULTS,
    ...(isPermissionMode(permission) && { permission }),
    // Names of earlier versions.
    ...(typeof waiting === 'boolean' && { attention: waiting }),
    ...(typeof completed === 'boolean' && { done: completed, error: completed }),
    ...Object.fromEntries(
      SWITCHES.filter((name) => typeof stored[name] === 'boolean').map((name) => [
        name,
        stored[name],
      ]),
    ),
    ...(permissionUnsynced === true && { permissionUnsynced }),
  };
}

function isPermissionMode(value: unknown): value is PermissionMode {
  return PERMISSION_MODES.some((mode) => mode === value);
}
