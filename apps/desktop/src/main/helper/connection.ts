import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { TimerHandle } from '@qd/core/runtime.ts';
import type { HelperParams } from '../localServices.ts';
import type { Log } from '../log/fileLog.ts';
import { timers } from '../timers.ts';
import { HelperError, helperExited, helperNotRunning } from './error.ts';
import { readLine, requestLine } from './protocol.ts';
import type { HelperProcess } from './spawnHelper.ts';

export interface ConnectionOptions {
  process: HelperProcess;
  /** Ids rise across processes, so that no late answer finds another request. */
  nextId: () => number;
  onEvent: (event: HelperEvent, size: number) => void;
  log: Log;
}

/** The requests to one process. */
export interface Connection {
  readonly isOpen: boolean;
  request: (method: string, params?: HelperParams) => Promise<unknown>;
  /** The process has ended: what waits for it fails. */
  close: () => void;
}

interface Waiting {
  resolve: (result: unknown) => void;
  reject: (error: HelperError) => void;
  timer: TimerHandle;
}

const REQUEST_TIMEOUT_MS = 120_000;

export function openConnection({ process, nextId, onEvent, log }: ConnectionOptions): Connection {
  const waiting = new Map<number, Waiting>();
  let isOpen = true;

  function take(id: number): Waiting | undefined {
    const request = waiting.get(id);
    timers.clearTimeout(request?.timer);
    waiting.delete(id);
    return request;
  }

  process.onLine((text) => {
    if (!isOpen || text.trim() === '') return;
    const line = readLine(text);
    switch (line.kind) {
      case 'event':
        return onEvent(line.event, text.length);
      case 'answer':
        return take(line.id)?.resolve(line.result);
      case 'failure':
        return take(line.id)?.reject(line.error);
      case 'noise':
        return log('[helper] stdout 上不是 JSON 的一行，已忽略');
      case 'other':
    }
  });

  return {
    get isOpen() {
      return isOpen;
    },
    request: (method, params) =>
      new Promise((resolve, reject) => {
        if (!isOpen) return reject(helperNotRunning());
        const id = nextId();
        const timer = timers.setTimeout(() => {
          take(id)?.reject(new HelperError('HELPER_TIMEOUT', `${method} 超时`));
        }, REQUEST_TIMEOUT_MS);
        waiting.set(id, { resolve, reject, timer });
        try {
          process.write(requestLine(id, method, params));
        } catch (error) {
          take(id)?.reject(new HelperError('HELPER_UNAVAILABLE', (error as Error).message));
        }
      }),
    close() {
      isOpen = false;
      for (const id of waiting.keys()) {
        take(id)?.reject(helperExited());
      }
    },
  };
}
