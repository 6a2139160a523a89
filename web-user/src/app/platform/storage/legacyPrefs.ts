import { parseJson } from '@qd/core/json.ts';
import type { StorageBackend } from './backend.ts';
import { readLocalStorage } from './localStorage.ts';

/** The preference that says that the import has been done. */
export const LEGACY_IMPORT_MARKER = '__legacyLocalStorageImported';
/** Preferences that older versions kept as JSON in the page's local storage. */
const LEGACY_PREF_KEYS = ['qd.recentModels', 'qd.newTask.model'];

/** Copies the preferences of older versions once, without touching newer ones or the originals. */
export async function importLegacyPrefs(
  backend: StorageBackend,
  localStorage: Pick<Storage, 'getItem'> | undefined,
): Promise<void> {
  if (await backend.get('prefs', LEGACY_IMPORT_MARKER)) return;

  for (const key of LEGACY_PREF_KEYS) {
    const value = parseJson(readLocalStorage(localStorage, key) ?? '');
    if (value !== undefined && (await backend.get('prefs', key)) === undefined) {
      await backend.set('prefs', key, value);
    }
  }
  await backend.set('prefs', LEGACY_IMPORT_MARKER, true);
}
