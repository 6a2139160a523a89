import type { DrawerStore } from '@qd/core/stores/drawer.ts';
import { decodeDrawer, decodeLayout, encodeDrawer, encodeLayout } from './drawerRecords.ts';

const DRAWER_KEY_PREFIX = 'qd.drawer.';
const LAYOUT_KEY = 'qd.drawerLayout';

/**
 * Brings back the drawers of this tab's earlier pages, and keeps the storage up to date from then on.
 * Without storage the drawers live as long as the page. Returns the end of the keeping.
 */
export function restoreDrawers(store: DrawerStore, storage: Storage | undefined): () => void {
  if (!storage) return () => undefined;
  try {
    restore(store, storage);
  } catch {
    // Storage that can't be read has nothing to bring back.
  }

  return store.subscribe((state, previous) => {
    if (state.layout && state.layout !== previous.layout) {
      write(storage, LAYOUT_KEY, encodeLayout(state.layout));
    }
    if (state.bySession === previous.bySession) return;
    for (const [key, drawer] of Object.entries(state.bySession)) {
      if (drawer === previous.bySession[key]) continue;
      write(storage, DRAWER_KEY_PREFIX + key, encodeDrawer(drawer));
    }
  });
}

function restore(store: DrawerStore, storage: Storage): void {
  let width: number | undefined;
  for (const storageKey of Object.keys(storage)) {
    if (!storageKey.startsWith(DRAWER_KEY_PREFIX)) continue;
    const key = storageKey.slice(DRAWER_KEY_PREFIX.length);
    if (Object.hasOwn(store.getState().bySession, key)) continue;

    const decoded = decodeDrawer(storage.getItem(storageKey));
    if (!decoded) continue;
    width ??= decoded.width;
    store.restore(key, decoded.drawer);
  }

  if (store.getState().layout) return;
  const layout = decodeLayout(storage.getItem(LAYOUT_KEY)) ?? (width && { width });
  if (layout) store.restoreLayout(layout);
}

function write(storage: Storage, key: string, text: string): void {
  try {
    storage.setItem(key, text);
  } catch {
    // Full, or closed to this page: the drawer goes with the page.
  }
}
