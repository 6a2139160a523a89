import type { SyncDirection, SyncEvent, SyncFolder, SyncPort } from '@qd/core/platform/sync.ts';
import { createStore, withEntry, withoutEntry, type Store } from '@qd/core/stores/store.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';

/** The folders of this computer that are kept in step with the cloud. */
export interface SyncFoldersState {
  folders: readonly SyncFolder[];
  /** Where files are on their way now, by folder. */
  activity: Readonly<Record<string, SyncDirection>>;
  /** The folders have been asked for, successfully or not. */
  loaded: boolean;
}

export interface SyncFolderStore extends Omit<Store<SyncFoldersState>, 'setState'> {
  /** Reads the folders at once, such as after something was done to them. */
  reload: () => Promise<void>;
}

type FolderSource = Pick<SyncPort, 'folders' | 'onEvent'>;

const RELOAD_DELAY_MS = 300;
/** The program tells of a transfer again and again while it lasts. */
const ACTIVITY_MS = 2_000;
const EMPTY: SyncFoldersState = { folders: [], activity: {}, loaded: false };

/** Follows the folders for as long as somebody looks at them, and begins anew the next time. */
export function createSyncFolderStore(port: FolderSource): SyncFolderStore {
  const { getState, setState, subscribe } = createStore(EMPTY);
  const activityTimers = new Map<string, ReturnType<typeof setTimeout>>();
  let viewerCount = 0;
  let stopEvents: (() => void) | undefined;
  let reloadTimer: ReturnType<typeof setTimeout> | undefined;
  let loadCount = 0;
  let isLoading = false;

  async function reload(): Promise<void> {
    if (!stopEvents) return;
    loadCount += 1;
    const ticket = loadCount;
    isLoading = true;
    const folders = await port.folders().catch(() => undefined);
    if (ticket !== loadCount) return;
    isLoading = false;
    setState({ ...(folders && { folders }), loaded: true });
  }

  function reloadSoon(): void {
    reloadTimer ??= setTimeout(() => {
      reloadTimer = undefined;
      void reload();
    }, RELOAD_DELAY_MS);
  }

  function follow(event: SyncEvent): void {
    switch (event.kind) {
      case 'state':
        if (!takeState(event) || isLoading) reloadSoon();
        break;
      case 'activity':
        takeActivity(event);
        break;
      case 'conflict':
      case 'done':
      case 'failed':
        reloadSoon();
        break;
      default:
    }
  }

  /** False for a folder that isn't known yet. An answer that is on its way may be older than this. */
  function takeState(event: Extract<SyncEvent, { kind: 'state' }>): boolean {
    const { syncFolderId: id, state, since, reason } = event;
    const { folders } = getState();
    if (!folders.some(({ syncFolderId }) => syncFolderId === id)) return false;
    setState({
      folders: folders.map((folder) => {
        if (folder.syncFolderId !== id) return folder;
        const lastSyncedAt = state === 'synced' ? since : (folder.live?.lastSyncedAt ?? null);
        return { ...folder, live: { state, since, reason, lastSyncedAt } };
      }),
    });
    return true;
  }

  function takeActivity(event: Extract<SyncEvent, { kind: 'activity' }>): void {
    const { syncFolderId: id, direction } = event;
    clearTimeout(activityTimers.get(id));
    activityTimers.set(
      id,
      setTimeout(() => {
        activityTimers.delete(id);
        setState(({ activity }) => ({ activity: withoutEntry(activity, id) }));
      }, ACTIVITY_MS),
    );
    setState(({ activity }) => ({ activity: withEntry(activity, id, direction) }));
  }

  function start(): void {
    stopEvents = port.onEvent(follow);
    void reload();
  }

  function stop(): void {
    stopEvents?.();
    stopEvents = undefined;
    // What is still being read counts for nobody.
    loadCount += 1;
    isLoading = false;
    clearTimeout(reloadTimer);
    reloadTimer = undefined;
    for (const timer of activityTimers.values()) clearTimeout(timer);
    activityTimers.clear();
    setState(EMPTY);
  }

  return {
    getState,
    subscribe(listener) {
      const unsubscribe = subscribe(listener);
      viewerCount += 1;
      if (viewerCount === 1) start();
      return () => {
        unsubscribe();
        viewerCount -= 1;
        if (viewerCount === 0) stop();
      };
    },
    reload,
  };
}

/** By port. */
const stores = new WeakMap<object, SyncFolderStore>();

/** The one store of this computer's folders. */
export function syncFolderStoreOf(port: FolderSource): SyncFolderStore {
  const store = stores.get(port) ?? createSyncFolderStore(port);
  stores.set(port, store);
  return store;
}

/** Lets the user give a project its folder here, which then shows at once. Null without a folder. */
export async function grantFolder(
  port: Pick<SyncPort, 'authorizeFolder'>,
  request: Parameters<SyncPort['authorizeFolder']>[0],
): ReturnType<SyncPort['authorizeFolder']> {
  const folder = await port.authorizeFolder(request);
  if (folder) void stores.get(port)?.reload();
  return folder;
}

/** The folder that a project has here, and where its files are on their way now. */
export function useSyncFolder(projectId: string): {
  folder: SyncFolder | undefined;
  direction: SyncDirection | undefined;
} {
  const { sync } = useAppServices().platform;
  const store = sync ? syncFolderStoreOf(sync) : NO_FOLDERS;
  const folder = useStore(store, ({ folders }) => folders.find((at) => at.projectId === projectId));
  const direction = useStore(store, ({ activity }) => folder && activity[folder.syncFolderId]);
  return { folder, direction };
}

const NO_FOLDERS = { getState: () => EMPTY, subscribe: () => () => {} };
