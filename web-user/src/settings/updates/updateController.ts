import type { UpdateStatus } from '@qd/core/ipc/records.ts';

/** What the screens about updates draw from. */
export interface UpdateSnapshot {
  status: UpdateStatus;
  /** The user may be told that the app is up to date. */
  checked: boolean;
  /** The host was asked to install, so the app is about to quit. */
  restarting: boolean;
  /** The dialog that offers the restart is open. */
  prompt: boolean;
  /** The version that was downloaded last. */
  ready?: string;
  /** Tasks ran on this computer when the dialog opened. */
  localBusy: boolean;
}

export interface UpdateNotice {
  /** In the language of its moment. */
  msg: string;
  error: boolean;
}

/** The page's side of the host's updates: one status, and one next step that every control takes. */
export interface UpdateController {
  get: () => UpdateSnapshot;
  /** Told after every change. Returns the removal of the listener. */
  subscribe: (listener: () => void) => () => void;
  /** The first listener also gets what was said before it came. Returns its removal. */
  onNotice: (listener: (notice: UpdateNotice) => void) => () => void;
  /** Takes the next step from where the update stands. */
  go: () => Promise<void>;
  check: () => Promise<void>;
  download: () => Promise<void>;
  /** Offers the restart, once it is known whether tasks run on this computer. */
  openPrompt: () => Promise<void>;
  closePrompt: () => void;
  restart: () => Promise<void>;
  /** Takes back a restart that waits for tasks of this computer. */
  cancelInstall: () => Promise<void>;
  /** Whether updates are both looked for and downloaded without being asked. */
  setAutoDownload: (on: boolean) => void;
  dispose: () => void;
}
