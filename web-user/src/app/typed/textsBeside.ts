import { parseJson } from '@qd/core/json.ts';
import { pageLocalStorage, pageSessionStorage } from '../platform/storage/localStorage.ts';

// Words of the user also stand beside the database, in the small storages that a page reads at once.

/** How older versions began the names of what they kept there, and how its keys begin now. */
const OLDER = { 'qd.heldThread:': 'own:held:', 'qd.annotations.': 'notes:' };
/** First messages on their way to their chats, and the pages that previews show. */
const BESIDE = ['qd.firstMsg:', 'qd.preview.', ...Object.keys(OLDER)];

function* entriesBeside(): Generator<{ storage: Storage; name: string; prefix: string }> {
  for (const storage of [pageSessionStorage(), pageLocalStorage()]) {
    for (const name of Object.keys(storage ?? {})) {
      const prefix = BESIDE.find((start) => name.startsWith(start));
      if (storage && prefix !== undefined) yield { storage, name, prefix };
    }
  }
}

/** Takes what older versions have left, by the keys that it has now. */
export function takeOlderTexts(): (readonly [key: string, value: unknown])[] {
  return [...entriesBeside()].flatMap(({ storage, name, prefix }) => {
    if (!(prefix in OLDER)) return [];
    const value = parseJson(storage.getItem(name) ?? '');
    storage.removeItem(name);
    const key = OLDER[prefix as keyof typeof OLDER] + name.slice(prefix.length);
    return value ? [[key, value] as const] : [];
  });
}

export function removeTextsBeside(): void {
  for (const { storage, name } of entriesBeside()) storage.removeItem(name);
}
