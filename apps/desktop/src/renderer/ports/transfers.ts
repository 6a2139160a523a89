import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import { HttpAbortError, type AbortSignalLike } from '@qd/core/runtime.ts';
import type { SendToHost } from './hostSender.ts';

/**
 * Runs a transfer of the host under a new id: passes its progress on, and tells the host when the
 * signal aborts. It settles as `start` does.
 */
export type RunTransfer = <Result>(
  start: (id: string) => Promise<Result>,
  onProgress?: (ratio: number) => void,
  signal?: AbortSignalLike,
) => Promise<Result>;

export interface Transfers {
  upload: RunTransfer;
  copy: RunTransfer;
}

export function createTransfers(bridge: DesktopBridge, send: SendToHost): Transfers {
  let count = 0;

  function createRunner(
    prefix: string,
    progressChannel: 'files:uploadProgress' | 'files:copyProgress',
    cancelChannel: 'files:cancelUpload' | 'files:cancelCopy',
  ): RunTransfer {
    const follow = createProgressFollower(bridge, progressChannel);

    return async (start, onProgress, signal) => {
      if (signal?.aborted) throw new HttpAbortError();
      count += 1;
      const id = `${prefix}${Date.now().toString(36)}-${count}`;
      const unfollow = onProgress && follow(id, onProgress);
      const cancel = () => void send(cancelChannel, { id });
      signal?.addEventListener('abort', cancel);
      try {
        return await start(id);
      } finally {
        signal?.removeEventListener('abort', cancel);
        unfollow?.();
      }
    };
  }

  return {
    upload: createRunner('u', 'files:uploadProgress', 'files:cancelUpload'),
    copy: createRunner('c', 'files:copyProgress', 'files:cancelCopy'),
  };
}

/** Subscribes when the first transfer wants its progress, and once for all of them. */
function createProgressFollower(
  bridge: DesktopBridge,
  channel: 'files:uploadProgress' | 'files:copyProgress',
) {
  const callbacks = new Map<string, (ratio: number) => void>();
  let isSubscribed = false;

  return (id: string, onProgress: (ratio: number) => void): (() => void) => {
    if (!isSubscribed)
      bridge.on(channel, (progress) => callbacks.get(progress.id)?.(progress.ratio));
    isSubscribed = true;
    callbacks.set(id, onProgress);
    return () => callbacks.delete(id);
  };
}
