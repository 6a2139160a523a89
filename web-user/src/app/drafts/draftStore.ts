import { isRecord } from '@qd/core/json.ts';
import { createListeners, type Listeners } from '@qd/core/listeners.ts';
import { onePer } from '@qd/core/onePer.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

// What a user has typed outlives pages, restarts and crashes: the text of each composer stands in the
// page's own storage under the composer's key. Everything that reads and then writes one key waits for
// the operation before it.

const NO_DRAFT: Draft = { text: '' };
const DRAFT_SAVE_DELAY_MS = 500;
const DRAFT_IO_TIMEOUT_MS = 3000;

/** What the next page has to know of a draft. */
export interface Draft {
  text: string;
  /** It was on its way to the service. */
  isSent?: boolean;
  /** Files were to go with it. They live as long as their page. */
  hasFiles?: boolean;
}

interface DraftBook {
  /** The last operation of each key. */
  readonly chains: Map<string, Promise<unknown>>;
  /** What the key is to hold in the end, while operations of it wait or run. */
  readonly wanted: Map<string, Draft>;
  readonly writers: Set<DraftWriter>;
  /** Write down what stands in the composers that are open, each with its key. */
  readonly composers: Map<() => void, string>;
  /** What found no room in the storage, for as long as the page lives. */
  readonly unstored: Map<string, Draft>;
  readonly failures: Listeners<void>;
  /** Texts on their way to the service, by key and text. True once they have arrived. */
  readonly sending: Map<string, Promise<boolean>>;
}

const bookOf = onePer((_storage: PlatformStorage): DraftBook => ({
  chains: new Map(),
  wanted: new Map(),
  writers: new Set(),
  composers: new Map(),
  unstored: new Map(),
  failures: createListeners(),
  sending: new Map(),
}));

/** Its text is empty when there is none, or none that can be read. */
export async function readDraft(storage: PlatformStorage, key: string): Promise<Draft> {
  const unstored = bookOf(storage).unstored.get(key);
  if (unstored) return unstored;
  try {
    const stored = await inTime(storage.get('drafts', key));
    if (typeof stored === 'string') return { text: stored };
    if (isRecord(stored) && typeof stored.text === 'string') return stored as unknown as Draft;
  } catch {
    // The user goes on in an empty composer.
  }
  return { text: '' };
}

/** A text of blanks alone removes the draft. Never rejects: what can't be stored stays on the page. */
export async function writeDraft(
  storage: PlatformStorage,
  key: string,
  draft: Draft,
): Promise<void> {
  const { text, isSent, hasFiles } = draft;
  const value = isSent || hasFiles ? draft : text;
  const write = text.trim() ? storage.set('drafts', key, value) : storage.delete('drafts', key);
  const { unstored, failures } = bookOf(storage);
  try {
    await inTime(write);
    unstored.delete(key);
  } catch {
    unstored.set(key, draft);
    if (text.trim()) failures.emit();
  }
}

/** Calls back when a text can't be stored. Returns the end. */
export function onDraftUnstored(storage: PlatformStorage, listener: () => void): () => void {
  return bookOf(storage).failures.add(listener);
}

/** Runs the operation once the earlier ones of the same key have ended, however they did. */
export function runDraftOp<Result>(
  storage: PlatformStorage,
  key: string,
  operation: () => Promise<Result>,
): Promise<Result> {
  const { chains, wanted } = bookOf(storage);
  const before = chains.get(key) ?? Promise.resolve();
  const run = before.then(operation, operation);
  chains.set(key, run);
  const forget = () => {
    if (chains.get(key) !== run) return;
    chains.delete(key);
    wanted.delete(key);
  };
  run.then(forget, forget);
  return run;
}

/** Writes a draft once the earlier operations of its key have ended. */
export function saveDraft(storage: PlatformStorage, key: string, draft: Draft): Promise<void> {
  bookOf(storage).wanted.set(key, draft);
  return runDraftOp(storage, key, () => writeDraft(storage, key, draft));
}

/**
 * Has a composer write down what stands in it when it goes itself, or the page does. Another window may
 * have written there, and sent, a text of its own. Returns the end.
 */
export function addComposer(
  storage: PlatformStorage,
  key: string,
  writeDown: () => void,
): () => void {
  const { composers } = bookOf(storage);
  composers.set(writeDown, key);
  return () => {
    if (composers.delete(writeDown)) writeDown();
  };
}

/**
 * Saves what typing has left unsaved when the page is put away or goes. One that goes waits for nothing:
 * what stands behind an operation that the page doesn't see the end of would be lost. Returns the end.
 */
export function saveDraftsOnLeave(storage: PlatformStorage): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  const { composers, writers, wanted } = bookOf(storage);
  const flush = () => {
    for (const writeDown of composers.keys()) writeDown();
    for (const writer of writers) writer.flush();
  };
  document.addEventListener(
    'visibilitychange',
    () => document.visibilityState === 'hidden' && flush(),
    { signal },
  );
  window.addEventListener(
    'pagehide',
    () => {
      flush();
      for (const [key, draft] of wanted) void writeDraft(storage, key, draft);
    },
    { signal },
  );
  return () => listeners.abort();
}

export type DraftJoin = 'append' | 'replace';

export function joinDraftText(draft: string, text: string, mode: DraftJoin): string {
  if (mode === 'replace' || draft === '') return text;
  return draft.endsWith('\n') ? draft + text : `${draft}\n${text}`;
}

/** Puts a text into the stored draft of a composer that isn't on the page. */
export function joinStoredDraft(
  storage: PlatformStorage,
  key: string,
  text: string,
  mode: DraftJoin,
): Promise<void> {
  return runDraftOp(storage, key, async () => {
    const draft = await readDraft(storage, key);
    const joined = joinDraftText(draft.text, text, mode);
    await writeDraft(storage, key, { text: joined, hasFiles: draft.hasFiles });
  });
}

/** Saves drafts when typing pauses. Call `flush` before the composer goes away. */
export interface DraftWriter {
  schedule: (key: string, draft: Draft) => void;
  flush: () => void;
  cancel: () => void;
}

export function createDraftWriter(
  storage: PlatformStorage,
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'> = sharedScheduler(),
): DraftWriter {
  const { writers } = bookOf(storage);
  let unsaved: { key: string; draft: Draft } | undefined;
  let timer: TimerHandle | undefined;

  function cancel(): void {
    scheduler.clearTimeout(timer);
    unsaved = undefined;
    writers.delete(writer);
  }
  function flush(): void {
    const save = unsaved;
    cancel();
    if (save) void saveDraft(storage, save.key, save.draft);
  }
  const writer: DraftWriter = {
    schedule(key, draft) {
      if (unsaved && unsaved.key !== key) flush();
      scheduler.clearTimeout(timer);
      unsaved = { key, draft };
      writers.add(writer);
      timer = scheduler.setTimeout(flush, DRAFT_SAVE_DELAY_MS);
    },
    flush,
    cancel,
  };
  return writer;
}

/**
 * Notes that a draft is on its way to the service. Once that has it, the stored copy goes, unless the
 * user has written something else since.
 */
export function trackSentDraft(
  storage: PlatformStorage,
  key: string,
  text: string,
): (isSent: boolean) => void {
  const { sending, wanted } = bookOf(storage);
  const id = sendingId(key, text);
  const { promise, resolve } = Promise.withResolvers<boolean>();
  sending.set(id, promise);
  const forget = () => {
    if (sending.get(id) === promise) sending.delete(id);
  };

  return (isSent) => {
    resolve(isSent);
    if (!isSent) {
      forget();
      return;
    }
    // What is still being written needs no look, for which the page may not have the time.
    const cleanUp =
      wanted.get(key)?.text === text
        ? saveDraft(storage, key, NO_DRAFT)
        : runDraftOp(storage, key, async () => {
            const draft = await readDraft(storage, key);
            if (draft.text === text) await writeDraft(storage, key, NO_DRAFT);
          });
    void cleanUp.then(forget);
  };
}

/** Whether the service gets exactly this text just now. Undefined when nobody sends it. */
export function sentDraft(
  storage: PlatformStorage,
  key: string,
  text: string,
): Promise<boolean> | undefined {
  return bookOf(storage).sending.get(sendingId(key, text));
}

/** The draft of the side chat that stands beside a session. */
export function sideChatDraftKey(sessionId: string): string {
  return `side:${sessionId}`;
}

/** Removes what was written to a session that is gone, and beside it. */
export async function removeSessionDrafts(
  storage: PlatformStorage,
  sessionId: string,
): Promise<void> {
  const keys = [sessionId, sideChatDraftKey(sessionId)];
  const { composers } = bookOf(storage);
  // A page that still shows the session would write it all down again.
  for (const [writeDown, key] of composers) if (keys.includes(key)) composers.delete(writeDown);
  await Promise.all(keys.map((key) => saveDraft(storage, key, NO_DRAFT)));
}

/** Whether something stands in a composer that wasn't sent, stored or not. */
export async function hasDrafts(storage: PlatformStorage): Promise<boolean> {
  const unstored = [...bookOf(storage).unstored.values()];
  if (unstored.some(({ text }) => text.trim())) return true;
  return (await inTime(storage.keys('drafts')).catch(() => [])).length > 0;
}

/** Removes every draft, with those that were about to be saved. */
export async function clearAllDrafts(storage: PlatformStorage): Promise<void> {
  const { writers, composers, chains, unstored } = bookOf(storage);
  for (const writer of writers) writer.cancel();
  // Their page may go before they do, and would write it all down again.
  composers.clear();
  // What is being written under a new key isn't among the stored ones yet.
  const stored = await inTime(storage.keys('drafts')).catch(() => []);
  const keys = new Set([...stored, ...chains.keys(), ...unstored.keys()]);
  await Promise.all([...keys].map((key) => saveDraft(storage, key, NO_DRAFT)));
}

function sendingId(key: string, text: string): string {
  return JSON.stringify([key, text]);
}

/** A storage that hangs must not hold up the next operation. */
function inTime<Result>(work: Promise<Result>): Promise<Result> {
  return withTimeout(
    sharedScheduler(),
    work,
    DRAFT_IO_TIMEOUT_MS,
    () => new Error('draft io timeout'),
  );
}
