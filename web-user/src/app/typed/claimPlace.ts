import { randomId } from '@qd/browser/randomId.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import {
  pageSessionStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';

const KEY = 'qd.window';

/**
 * Where what belongs to this window alone is stored, before the name of each field. After a reload it is
 * the same place. A new window takes up one that another has left with text in it, or else begins its own.
 */
export async function claimPlace(
  storage: PlatformStorage,
  names: readonly string[],
): Promise<string | undefined> {
  const session = pageSessionStorage();
  const left = names.map((name) => /^window:[^:]+:/.exec(name)?.[0]);
  for (const place of [readLocalStorage(session, KEY), ...left, `window:${randomId()}:`]) {
    if (!place || !(await storage.claim(place))) continue;
    writeLocalStorage(session, KEY, place);
    return place;
  }
}
