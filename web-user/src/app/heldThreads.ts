import { onePer } from '@qd/core/onePer.ts';
import { readFiles, readHeldThread, storedHeldThread } from './heldThreadStorage.ts';
import { useTypedStore, type TypedStore } from './typed/index.ts';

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

/** One user's held chat in this window, which stands among all that was typed. */
export interface HeldThreadStore {
  get: () => HeldThread | null;
  set: (thread: HeldThread | null) => void;
  /** Returns the removal of the listener. */
  subscribe: (listener: () => void) => () => void;
  /** Drops the chat, and frees its files. */
  clear: () => void;
}

const storesOf = onePer((_typed: TypedStore) => new Map<string, HeldThreadStore>());

const KEY_PREFIX = 'own:held:';

/** All that are kept under names that begin so. */
export function heldThreadsOf(typed: TypedStore, prefix: string): readonly HeldThread[] {
  return typed.keys().flatMap((key) => {
    return key.startsWith(KEY_PREFIX + prefix) ? (readHeldThread(typed.get(key)) ?? []) : [];
  });
}

/** The same store for the same user, for the page's life. */
export function heldThreadStore(typed: TypedStore, userId: string): HeldThreadStore {
  const stores = storesOf(typed);
  const store = stores.get(userId) ?? createHeldThreadStore(typed, KEY_PREFIX + userId);
  stores.set(userId, store);
  return store;
}

export function useHeldThreadStore(userId: string): HeldThreadStore {
  return heldThreadStore(useTypedStore(), userId);
}

function createHeldThreadStore(typed: TypedStore, key: string): HeldThreadStore {
  /** As the page has it. The stored copy lacks the largest files. */
  let known: { stored: unknown; thread: HeldThread | null } | undefined;

  function get(): HeldThread | null {
    const stored = typed.get(key);
    if (known?.stored !== stored) known = { stored, thread: readHeldThread(stored) };
    return known?.thread ?? null;
  }
  function set(thread: HeldThread | null): void {
    if (!thread) {
      known = undefined;
      typed.drop(key);
      return;
    }
    store(thread);
    // The page may go before these are read, but not with the words.
    void readFiles(thread).then((hasRead) => {
      if (hasRead && get() === thread) store(thread);
    });
  }
  function store(thread: HeldThread): void {
    const stored = storedHeldThread(thread);
    known = { stored, thread };
    typed.set(key, stored);
    typed.save();
  }

  return {
    get,
    set,
    subscribe: (listener) => typed.subscribe(key, listener),
    clear() {
      for (const { staged } of get()?.msgs ?? []) {
        for (const { previewUrl } of staged) if (previewUrl) URL.revokeObjectURL(previewUrl);
      }
      set(null);
    },
  };
}
