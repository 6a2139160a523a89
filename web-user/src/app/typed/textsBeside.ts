import { parseJson, recordOf, textOrEmpty } from '@qd/core/json.ts';
import { pageLocalStorage, pageSessionStorage } from '../platform/storage/localStorage.ts';

// Words of the user also stand beside the database, in the small storages that a page reads at once.

/** How older versions began the names of what they kept there, and what its key is now. */
const OLDER: Readonly<Record<string, (id: string, value: unknown) => string>> = {
  'qd.heldThread:pending:': (userId, task) =>
    `own:held:pending:${userId}:${textOrEmpty(recordOf(task).id)}`,
  'qd.heldThread:': (userId) => `own:held:${userId}`,
  'qd.annotations.': (sessionId) => `notes:${sessionId}`,
};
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
    const keyOf = OLDER[prefix];
    if (!keyOf) return [];
    const value = parseJson(storage.getItem(name) ?? '');
    storage.removeItem(name);
    return value ? [[keyOf(name.slice(prefix.length), value), value] as const] : [];
  });
}

export function removeTextsBeside(): void {
  for (const { storage, name } of entriesBeside()) storage.removeItem(name);
}
