import { createListeners } from '@qd/core/listeners.ts';
import {
  readHeldThread,
  removeStoredThreads,
  removeStoredThread,
  storeHeldThread,
} from './heldThreadStorage.ts';

/** Where a held chat shows. */
export const HELD_ROUTE = '/held';

/** Storage had no room for some of the files. */
export const LOST_FILES_MSG = {
  zh: '部分文件已丢失，不会随消息发送',
  en: 'Some files were lost and won’t be sent',
};

/** A chat that the user has begun and that has to wait before the service can have it. */
export interface HeldThread {
  id: string;
  /** From the text of the first message. */
  title: string;
  /** The project's id, or the group of chats outside any project. */
  group: string;
  /** The user had no paid plan when the chat was held. */
  unpaid: boolean;
  msgs: readonly HeldMessage[];
  /** Send the messages as soon as the page can. */
  resume?: true;
  /** Storage had no room for some of the files. */
  lostFiles?: true;
  /** What the new-task form was set to. */
  form?: Record<string, unknown>;
}

export interface HeldMessage {
  clientMsgId: string;
  text: string;
  /** ISO time. */
  at: string;
  staged: readonly StagedFile[];
}

/** A file that waits to be sent along. */
export interface StagedFile {
  file: File;
  /** An object address for pictures, empty for the rest. */
  previewUrl: string;
}

/** One user's held chat, which outlives a reload of the page, and the desktop app's end. */
export interface HeldThreadStore {
  get: () => HeldThread | null;
  set: (thread: HeldThread | null) => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: () => void) => () => void;
  /** Drops the chat from this page, and leaves the stored copy. */
  clear: () => void;
}

const stores = new Map<string, HeldThreadStore>();

/** The same store for the same user, for the page's life. */
export function heldThreadStore(userId: string): HeldThreadStore {
  let store = stores.get(userId);
  if (!store) {
    store = createHeldThreadStore(userId);
    stores.set(userId, store);
  }
  return store;
}

/** Drops the held chats of all users, and their stored copies. */
export function clearHeldThreads(): void {
  for (const store of stores.values()) store.clear();
  removeStoredThreads();
}

function createHeldThreadStore(userId: string): HeldThreadStore {
  const changes = createListeners<void>();
  /** Undefined until the stored chat has been read. */
  let thread: HeldThread | null | undefined;
  // Writing takes a while, since files are read for it. Only the latest write may land.
  let writeCount = 0;

  function replace(newThread: HeldThread | null): void {
    thread = newThread;
    writeCount += 1;
  }

  return {
    get() {
      if (thread === undefined) thread = readHeldThread(userId);
      return thread;
    },
    set(newThread) {
      replace(newThread);
      const write = writeCount;
      if (newThread) void storeHeldThread(userId, newThread, () => write === writeCount);
      else removeStoredThread(userId);
      changes.emit();
    },
    subscribe: changes.add,
    clear() {
      for (const { staged } of thread?.msgs ?? []) {
        for (const { previewUrl } of staged) if (previewUrl) URL.revokeObjectURL(previewUrl);
      }
      replace(null);
      changes.emit();
    },
  };
}
