import type { NotifyPermission } from '@qd/core/ipc/records.ts';
import { isRecord } from '@qd/core/json.ts';
import type { Log } from '../log/fileLog.ts';
import { readJsonFile, writeJsonFile } from '../stateFile.ts';

/**
 * A notification appeared, the system refused one, or the app made one only to have the user asked.
 */
export type NotifySignal = 'shown' | 'failed' | 'prompted';

export interface NotifyAuth {
  load: () => Promise<void>;
  get: () => NotifyPermission;
  observe: (signal: NotifySignal) => void;
  /** Resolves when everything learned so far is written. */
  settled: () => Promise<void>;
}

/** Remembers whether notifications are allowed: no system tells, so it goes by what became of them. */
export function createNotifyAuth({ file, log }: { file: string; log: Log }): NotifyAuth {
  let state: NotifyPermission = 'default';
  let hasObserved = false;
  let writing = Promise.resolve();

  async function load(): Promise<void> {
    const stored = await readJsonFile(file);
    if (!hasObserved && isRecord(stored) && isPermission(stored.state)) state = stored.state;
  }

  function observe(signal: NotifySignal): void {
    hasObserved = true;
    const next = permissionAfter(signal, state);
    if (next === state) return;

    state = next;
    writing = writeJsonFile(file, { state }).catch((error: Error) => {
      log(`[notify-auth] 保存失败：${error.message}`);
    });
  }

  return { load, get: () => state, observe, settled: () => writing };
}

function permissionAfter(signal: NotifySignal, state: NotifyPermission): NotifyPermission {
  switch (signal) {
    case 'shown':
      return 'granted';
    case 'failed':
      return 'denied';
    case 'prompted':
      return state === 'default' ? 'granted' : state;
  }
}

function isPermission(value: unknown): value is NotifyPermission {
  return value === 'default' || value === 'granted' || value === 'denied';
}
