import { randomId } from '@qd/browser/randomId.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import {
  pageSessionStorage,
  readLocalStorage,
  writeLocalStorage,
} from '../platform/storage/localStorage.ts';

const KEY = 'qd.window';
/** A busy browser takes so long at most to let go of the page before a reload. */
const RELOAD_MS = 5_000;

/**
 * Where what belongs to this window alone is stored, before the name of each field. After a reload it is
 * the same place. A new window takes up one that another has left with text in it, or else begins its own.
 */
export async function claimPlace(
  storage: PlatformStorage,
  names: readonly string[],
): Promise<string | undefined> {
  const session = pageSessionStorage();
  const own = readLocalStorage(session, KEY);
  const [opened] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const waitMs = opened?.type === 'reload' ? RELOAD_MS : undefined;
  const left = names.map((name) => /^window:[^:]+:/.exec(name)?.[0]);
  for (const place of [own, ...left, `window:${randomId()}:`]) {
    if (!place || !(await storage.claim(place, place === own ? waitMs : undefined))) continue;
    writeLocalStorage(session, KEY, place);
    return place;
  }
}
