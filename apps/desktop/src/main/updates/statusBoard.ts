import { deepEqual } from '@qd/core/deepEqual.ts';
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import type { Log } from '../log/fileLog.ts';

export interface StatusBoardOptions {
  /** The version on offer, when the service accepts it and no longer the running one. */
  required: () => string | null;
  emit: (status: UpdateStatus) => void;
  log: Log;
}

export interface StatusBoard {
  /** As the page knows it. */
  current: () => UpdateStatus;
  /** As it was published, whether or not the update is required. */
  published: () => UpdateStatus;
  publish: (status: UpdateStatus) => void;
  /** Tells the page again, though nothing has changed. */
  repeat: () => void;
}

/** Tells the page where the update stands, once for each change. */
export function createStatusBoard({ required, emit, log }: StatusBoardOptions): StatusBoard {
  let published: UpdateStatus = { state: 'idle' };
  let current: UpdateStatus = published;

  return {
    current: () => current,
    published: () => published,
    publish(status) {
      published = status;
      const version = isUnderWay(status) ? null : required();
      const next: UpdateStatus = version === null ? status : { state: 'required', version };
      if (deepEqual(next, current)) return;
      if (next.state !== current.state) {
        const suffix = 'version' in next ? ` ${next.version}` : '';
        log(`[updates] ${current.state} → ${next.state}${suffix}`);
      }
      current = next;
      emit(next);
    },
    repeat: () => emit(current),
  };
}

/** Such a state tells more than that the update is required. */
function isUnderWay(status: UpdateStatus): boolean {
  switch (status.state) {
    case 'checking':
    case 'downloading':
    case 'downloaded':
      return true;
    case 'error':
      return status.during === 'prepare';
    default:
      return false;
  }
}
