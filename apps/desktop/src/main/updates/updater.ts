import type { EventSource } from '@qd/shell/events.ts';

/** What replaces the installed app: it reads the feed, fetches packages and starts them. */
export interface Updater extends EventSource<UpdaterEvents> {
  /** Tells what the feed offers by `found` or `nothing-newer`. Fails when that can't be known. */
  check: () => Promise<void>;
  /** Fetches the version found last. Done after `downloaded`. */
  download: () => Promise<void>;
  /** Quits the app and starts the new version in its place. */
  quitAndInstall: () => void;
  /** That quit didn't happen. The next one is the user's own, and starts nothing. */
  cancelRestart: () => void;
}

export interface UpdaterEvents {
  checking: void;
  found: FoundUpdate;
  'nothing-newer': void;
  progress: { percent: number; bytesPerSecond?: number };
  downloaded: { version: string };
  /** What no running call tells. */
  error: Error;
}

export interface FoundUpdate {
  version: string;
  /** Of the whole update, where its files have none. */
  sha512?: string;
  files: readonly { sha512?: string }[];
}
