import type { PersistedEvent } from '@qd/contracts/events.ts';
import { isRecord } from '../json.ts';
import { lookUp } from '../lookUp.ts';
import type { PlatformStorage } from '../platform/storage.ts';
import type { IdleHandle, Scheduler, TimerHandle } from '../runtime.ts';
import { insertEvents, sortedEvents, type EventsState } from '../stores/events.ts';
import type { Store } from '../stores/store.ts';
import { clearNamespace } from './local-data.ts';

/** Format of the stored records. One of another version counts as absent. */
const VERSION = 1;
/** Holds when each session was last written, in epoch milliseconds. */
const INDEX_KEY = '__index';
const IDLE_TIMEOUT_MS = 5000;

export interface SessionCacheOptions {
  storage: PlatformStorage;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'> &
    Partial<Pick<Scheduler, 'idle' | 'cancelIdle'>>;
  /** Kept per session, the newest ones. */
  maxEvents?: number;
  /** Kept in all, those written last. */
  maxSessions?: number;
  /** From a change of a log to its write. */
  debounceMs?: number;
  /** Epoch milliseconds. */
  now: () => number;
  /** Hears of failed writes. */
  onError?: (error: unknown) => void;
}

/** Keeps the recent events of opened sessions in the page's storage, so that they open at once. */
export class SessionCache {
  readonly #options: SessionCacheOptions;
  /** The ends of the running watches, each with its session. */
  readonly #watchers = new Map<() => void, string>();
  // One write at a time: each reads the index, changes it and writes it back.
  #queue: Promise<void> = Promise.resolve();
  /** Rises with `clear`, so that a write begun before it brings nothing back. */
  #generation = 0;

  constructor(options: SessionCacheOptions) {
    this.#options = options;
  }

  /** The session's stored events. None when there are none or they can't be read. */
  async load(sessionId: string): Promise<PersistedEvent[]> {
    const { storage } = this.#options;
    const record = await storage.get('sessionCache', sessionId).catch(() => undefined);
    if (!isRecord(record) || record.v !== VERSION || !Array.isArray(record.events)) return [];
    return record.events.filter((event): event is PersistedEvent => {
      return isRecord(event) && typeof event.seq === 'number' && event.session_id === sessionId;
    });
  }

  /** Adds the stored events to the log. Returns the seq from which the service has to go on. */
  async hydrate(store: Store<EventsState>, sessionId: string): Promise<number> {
    const generation = this.#generation;
    const events = await this.load(sessionId);
    if (generation === this.#generation) insertEvents(store, sessionId, events);
    return lookUp(store.getState().bySession, sessionId)?.maxSeq ?? 0;
  }

  /** Writes the session's log whenever it has changed. Returns the end, which writes what is due. */
  watch(store: Store<EventsState>, sessionId: string): () => void {
    const { scheduler, maxEvents = 2000, debounceMs = 2000 } = this.#options;
    const generation = this.#generation;
    const logOf = () => lookUp(store.getState().bySession, sessionId);
    let seen = logOf();
    let timer: TimerHandle | undefined;
    let idle: IdleHandle | undefined;

    const cancel = () => {
      scheduler.clearTimeout(timer);
      scheduler.cancelIdle?.(idle);
      timer = undefined;
      idle = undefined;
    };
    const write = () => {
      cancel();
      const log = logOf();
      if (!log) return;
      const events = sortedEvents(log).slice(-maxEvents);
      void this.#enqueue(() => this.#write(generation, sessionId, events));
    };
    const waitForIdle = () => {
      timer = undefined;
      if (scheduler.idle) idle = scheduler.idle(write, IDLE_TIMEOUT_MS);
      else write();
    };

    const unsubscribe = store.subscribe(() => {
      if (logOf() === seen) return;
      seen = logOf();
      if (!timer && !idle) timer = scheduler.setTimeout(waitForIdle, debounceMs);
    });
    const abandon = () => {
      unsubscribe();
      cancel();
      this.#watchers.delete(abandon);
    };
    this.#watchers.set(abandon, sessionId);

    return () => {
      const isDue = timer !== undefined || idle !== undefined;
      abandon();
      if (isDue) write();
    };
  }

  /**
   * Writes nothing more of what is in view and, unless told otherwise, deletes everything. Resolves also when
   * that fails, which `onError` then hears of.
   */
  async clear(isStorageOurs = true): Promise<void> {
    this.#generation += 1;
    for (const abandon of this.#watchers.keys()) abandon();
    if (!isStorageOurs) return undefined;
    return this.#enqueue(() => clearNamespace(this.#options.storage, 'sessionCache'));
  }

  /** Deletes one session, for good: a page that still shows it writes nothing more. */
  remove(sessionId: string): Promise<void> {
    const { storage } = this.#options;
    for (const [abandon, watchedId] of this.#watchers) if (watchedId === sessionId) abandon();
    return this.#enqueue(async () => {
      await storage.delete('sessionCache', sessionId);
      const { [sessionId]: writtenAt, ...others } = await this.#readIndex();
      if (writtenAt !== undefined) await storage.set('sessionCache', INDEX_KEY, others);
    });
  }

  async #write(generation: number, sessionId: string, events: PersistedEvent[]): Promise<void> {
    if (generation !== this.#generation) return;
    const { storage, maxSessions = 50, now } = this.#options;
    await storage.set('sessionCache', sessionId, { v: VERSION, events });

    const { [sessionId]: _old, ...others } = await this.#readIndex();
    const byAge = Object.entries(others).toSorted(([, a], [, b]) => b - a);
    const kept = byAge.slice(0, maxSessions - 1);
    for (const [id] of byAge.slice(kept.length)) await storage.delete('sessionCache', id);
    const index = { [sessionId]: now(), ...Object.fromEntries(kept) };
    await storage.set('sessionCache', INDEX_KEY, index);
  }

  async #readIndex(): Promise<Record<string, number>> {
    const index = await this.#options.storage.get('sessionCache', INDEX_KEY);
    return isRecord(index) ? (index as Record<string, number>) : {};
  }

  #enqueue(step: () => Promise<void>): Promise<void> {
    this.#queue = this.#queue.then(step).catch((error: unknown) => this.#options.onError?.(error));
    return this.#queue;
  }
}
