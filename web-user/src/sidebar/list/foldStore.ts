import { onePer } from '@qd/core/onePer.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import {
  createStoredPrefs,
  normalizeCollapsed,
  partOfGroup,
  type SidebarPart,
} from '#app/session-lists/index.ts';

const STORED_KEY = 'sidebar.collapsed';

export interface FoldState {
  /** The last folded one at the end. */
  readonly folded: ReadonlySet<string>;
}

/** What the user has folded in the sidebar. All else is open. This computer remembers it. */
export interface FoldStore extends Pick<Store<FoldState>, 'getState' | 'subscribe'> {
  /** Reads what was folded before. Nothing is written until then. */
  hydrate: () => Promise<void>;
  set: (key: string, isOpen: boolean) => void;
  toggle: (key: string) => void;
  /** Opens a group, and the part of the sidebar that it stands in. */
  openGroup: (group: string) => void;
}

export function groupFoldKey(group: string): string {
  return `g:${group}`;
}

/** `flat` is the head above all chats in one list. */
export function partFoldKey(part: SidebarPart | 'flat'): string {
  return part === 'flat' ? part : `part:${part}`;
}

export function isUnfolded(key: string) {
  return ({ folded }: FoldState): boolean => !folded.has(key);
}

/** The same store for the same storage, so that all who fold and open agree. */
export const foldStoreFor = onePer(createFoldStore);

export function createFoldStore(storage: Pick<PlatformStorage, 'get' | 'set'>): FoldStore {
  const { getState, setState, subscribe } = createStore<FoldState>({ folded: new Set() });
  const stored = createStoredPrefs(storage);
  /** What the user did before the stored list was there: it holds against that. */
  const wishes = new Map<string, boolean>();
  let reading: Promise<void> | undefined;
  let willWrite = false;

  async function read(): Promise<void> {
    const list = new Set(normalizeCollapsed(await stored.read(STORED_KEY)));
    for (const [key, isOpen] of wishes) {
      list.delete(key);
      if (!isOpen) list.add(key);
    }
    setState({ folded: list });
    if (wishes.size > 0) writeSoon();
  }

  /** Once for all that changes in the same turn. */
  function writeSoon(): void {
    if (willWrite) return;
    willWrite = true;
    queueMicrotask(() => {
      willWrite = false;
      void stored.write(STORED_KEY, normalizeCollapsed([...getState().folded]));
    });
  }

  function set(key: string, isOpen: boolean): void {
    wishes.set(key, isOpen);
    const { folded } = getState();
    if (folded.has(key) !== isOpen) return;
    const next = new Set(folded);
    if (isOpen) next.delete(key);
    else next.add(key);
    setState({ folded: next });
    writeSoon();
  }

  return {
    getState,
    subscribe,
    hydrate: () => (reading ??= read()),
    set,
    toggle: (key) => set(key, getState().folded.has(key)),
    openGroup(group) {
      const part = partOfGroup(group);
      if (part) set(partFoldKey(part), true);
      set(groupFoldKey(group), true);
    },
  };
}
