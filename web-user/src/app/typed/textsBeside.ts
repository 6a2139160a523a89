import { parseJson } from '@qd/core/json.ts';
import { pageLocalStorage, pageSessionStorage } from '../platform/storage/localStorage.ts';

// Words of the user also stand in the small storages that a page reads at once. What older versions kept there
// moves in with all else that is typed. The addresses in previews stay, and go with the user.

/** How the names of older versions began, and how their keys begin now. */
const OLDER = { 'qd.heldThread:': 'own:held:', 'qd.annotations.': 'notes:' };

export function takeOlderTexts(): (readonly [key: string, value: unknown])[] {
  return Object.entries(OLDER).flatMap(([before, now]) =>
    takeOut(pageSessionStorage(), before).map(([rest, text]) => [now + rest, parseJson(text)]),
  );
}

export function removeTextsBeside(): void {
  takeOut(pageSessionStorage(), 'qd.firstMsg:');
  takeOut(pageLocalStorage(), 'qd.preview.');
}

function takeOut(storage: Storage | undefined, prefix: string): [rest: string, text: string][] {
  const names = Object.keys(storage ?? {}).filter((name) => name.startsWith(prefix));
  return names.map((name) => {
    const text = storage?.getItem(name) ?? '';
    storage?.removeItem(name);
    return [name.slice(prefix.length), text];
  });
}
