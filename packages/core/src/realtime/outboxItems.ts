import { isRecord } from '../json.ts';
import { lookUp } from '../lookUp.ts';
import type { PlatformStorage } from '../platform/storage.ts';
import { createStore, withEntry, withoutEntry, type Store } from '../stores/store.ts';
import { deleteAll } from './local-data.ts';
import { restored, type OutboxItem } from './outboxItem.ts';

export interface OutboxState {
  /** In the order of their first sending. A session without items has no entry. */
  readonly bySession: Readonly<Record<string, readonly OutboxItem[]>>;
}

const NO_ITEMS: readonly OutboxItem[] = [];

/** A session's unsent messages. Without any, always the same empty list. */
export function selectOutbox(sessionId: string) {
  return ({ bySession }: OutboxState): readonly OutboxItem[] =>
    lookUp(bySession, sessionId) ?? NO_ITEMS;
}

/** The unsent messages, in memory for the views and in the page's storage for the next page. */
export interface OutboxItems {
  readonly store: Store<OutboxState>;
  list: (sessionId: string) => readonly OutboxItem[];
  find: (sessionId: string, clientMsgId: string) => OutboxItem | undefined;
  /** Replaces the item of the same message, or adds it at the end. */
  upsert: (item: OutboxItem) => void;
  remove: (sessionId: string, isGone: (item: OutboxItem) => boolean) => void;
  restore: (isEchoed: (sessionId: string, clientMsgId: string) => boolean) => Promise<void>;
  clear: () => Promise<void>;
}

export function createOutboxItems(storage: PlatformStorage | undefined): OutboxItems {
  const store = createStore<OutboxState>({ bySession: {} });
  /** Counts the calls of `clear`; a restore begun before one brings nothing back. */
  let clearCount = 0;
  /** Whether a restore has yet to read what is stored for a session. */
  let isUnread = (_sessionId: string): boolean => true;

  const list = (sessionId: string) => selectOutbox(sessionId)(store.getState());
  const find = (sessionId: string, clientMsgId: string) =>
    list(sessionId).find((item) => item.clientMsgId === clientMsgId);

  function put(sessionId: string, items: readonly OutboxItem[]): void {
    store.setState(({ bySession }) => ({
      bySession:
        items.length > 0
          ? withEntry(bySession, sessionId, items)
          : withoutEntry(bySession, sessionId),
    }));
    void save(sessionId);
  }

  async function save(sessionId: string): Promise<void> {
    // Messages from before a reload may stand there. Once read, they are saved together with these.
    if (!storage || isUnread(sessionId)) return;
    const items = list(sessionId);
    try {
      if (items.length > 0) await storage.set('outbox', sessionId, items);
      else await storage.delete('outbox', sessionId);
    } catch {
      // The message is sent all the same; it would only be missing after a reload.
    }
  }

  async function restore(
    isEchoed: (sessionId: string, clientMsgId: string) => boolean,
  ): Promise<void> {
    if (!storage) return;
    const begunAt = clearCount;
    isUnread = () => true;
    const sessionIds = await storage.keys('outbox').catch(() => []);
    if (clearCount !== begunAt) return;

    const unread = new Set(sessionIds);
    isUnread = (sessionId) => unread.has(sessionId);
    for (const sessionId of Object.keys(store.getState().bySession)) void save(sessionId);

    for (const sessionId of sessionIds) {
      const value = await storage.get('outbox', sessionId).catch(() => undefined);
      if (clearCount !== begunAt) return;
      unread.delete(sessionId);

      const stored: unknown[] = Array.isArray(value) ? value : [];
      const held = list(sessionId);
      if (stored.length === 0 && held.length === 0) continue;
      const unsent = stored
        .filter(isOutboxItem)
        // Its chat may have gone on so far that this page loads no echo of it.
        .filter(({ isTaken }) => !isTaken)
        .filter(({ clientMsgId }) => !find(sessionId, clientMsgId))
        .filter(({ clientMsgId }) => !isEchoed(sessionId, clientMsgId));
      put(sessionId, [...held, ...unsent.map((item) => restored(item, sessionId))]);
    }
  }

  async function clear(): Promise<void> {
    clearCount += 1;
    isUnread = () => false;
    store.setState({ bySession: {} });
    if (!storage) return;
    const sessionIds = await storage.keys('outbox');
    // A message sent meanwhile has taken the place of what was stored.
    const old = sessionIds.filter((sessionId) => list(sessionId).length === 0);
    await deleteAll(storage, 'outbox', old);
  }

  return {
    store,
    list,
    find,
    upsert(item) {
      const items = list(item.sessionId);
      const index = items.findIndex(({ clientMsgId }) => clientMsgId === item.clientMsgId);
      put(item.sessionId, index === -1 ? [...items, item] : items.with(index, item));
    },
    remove(sessionId, isGone) {
      const items = list(sessionId);
      const left = items.filter((item) => !isGone(item));
      if (left.length < items.length) put(sessionId, left);
    },
    restore,
    clear,
  };
}

function isOutboxItem(value: unknown): value is OutboxItem {
  return isRecord(value) && typeof value.clientMsgId === 'string';
}
