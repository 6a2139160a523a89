import { parseJson } from '@qd/core/json.ts';
import { pageLocalStorage, pageSessionStorage } from '../platform/storage/localStorage.ts';

/** How older versions began the names of what they kept for the window, and how its keys begin now. */
const PREFIXES = { 'qd.heldThread:': 'own:held:', 'qd.annotations.': 'notes:' };

/** Takes what older versions have left beside the storage, by the keys that it has now. */
export function takeOlderTexts(): (readonly [key: string, value: unknown])[] {
  return [pageSessionStorage(), pageLocalStorage()].flatMap((storage) =>
    Object.keys(storage ?? {}).flatMap((name) => {
      const prefix = Object.entries(PREFIXES).find(([older]) => name.startsWith(older));
      if (!storage || !prefix) return [];
      const value = parseJson(storage.getItem(name) ?? '');
      storage.removeItem(name);
      return value ? [[prefix[1] + name.slice(prefix[0].length), value] as const] : [];
    }),
  );
}
