import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import {
  pageSessionStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';

const KEY = 'qd.window';

/**
 * Where what belongs to this window alone is stored, before the name of each field. After a reload it is
 * the same place. A new window takes up one that another has left with text in it, or else a free one.
 */
export async function claimPlace(
  storage: PlatformStorage,
  names: readonly string[],
): Promise<string> {
  const session = pageSessionStorage();
  const known = names.flatMap((name) => /^window:\d+:/.exec(name) ?? []);
  known.unshift(...[readLocalStorage(session, KEY) ?? []].flat());
  let count = 0;
  const next = () => known.shift() ?? `window:${count++}:`;
  let place = next();
  while (!(await storage.claim(place))) place = next();
  writeLocalStorage(session, KEY, place);
  return place;
}
