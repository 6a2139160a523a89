import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { StateSnapshot } from './state.ts';

/** Until a failed save is tried again. */
const RETRY_MS = 5_000;

/** What was saved last, if anything was. A damaged file fails: starting afresh would replace it. */
export function loadSnapshot(file: string): StateSnapshot | undefined {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
  try {
    return JSON.parse(text) as StateSnapshot;
  } catch (cause) {
    throw new Error(`${file} can't be read. Delete it to start afresh.`, { cause });
  }
}

export interface StateSaverOptions {
  file: string;
  snapshot: () => StateSnapshot;
  log: (line: string) => void;
  /** How long changes are gathered before they are written. */
  delayMs?: number;
}

/** Saves the state some time after a possible change, an urgent one at once. */
export function createStateSaver({ file, snapshot, log, delayMs = 1000 }: StateSaverOptions) {
  let timer: NodeJS.Timeout | undefined;
  let saved = '';
  let failure: string | undefined;

  function change(isUrgent = false): void {
    // Not put off by later changes: a long turn changes something all the time.
    timer ??= setTimeout(save, delayMs);
    if (isUrgent) save();
  }

  function save(): void {
    clearTimeout(timer);
    timer = undefined;
    try {
      write();
      if (failure) log('state saved again');
      failure = undefined;
    } catch (error) {
      // A full disk ends no session.
      const told = failure;
      failure = String(error);
      if (failure !== told) log(`state not saved, so changes may get lost: ${failure}`);
      timer = setTimeout(save, RETRY_MS).unref();
    }
  }

  /** In one go and under another name first, so that the file is always whole. */
  function write(): void {
    const text = JSON.stringify(snapshot());
    if (text === saved) return;

    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(`${file}.tmp`, text, { mode: 0o600, flush: true });
    renameSync(`${file}.tmp`, file);
    saved = text;
  }

  /** At the end: saves what isn't saved yet. */
  function close(): void {
    if (timer) save();
    clearTimeout(timer);
    timer = undefined;
  }

  return { change, close };
}
