import type { Partition } from '../../partition.ts';
import { createPartitionRules, type PartitionRules } from '../../partitionRules.ts';
import { GoneError } from '../protocol.ts';

export interface BrowserPartition {
  readonly partition: Partition;
  readonly rules: PartitionRules;
  /** Null while it is the browser's own. */
  readonly ownUserAgent: string | null;
  /** What the browser knows it by. */
  readonly storageName: string;
}

export interface BrowserPartitionOptions {
  userAgent: () => string;
  /** Resolves once this process goes the system's way to the network. */
  networkReady: Promise<void>;
  /** Removes what the browser has stored under this name. */
  clearStorage: (storageName: string) => Promise<void>;
}

export function createBrowserPartition(
  name: string,
  options: BrowserPartitionOptions,
): BrowserPartition {
  const rules = createPartitionRules();
  let ownUserAgent: string | null = null;
  let storageName = name;
  let timesCleared = 0;

  async function clear(): Promise<void> {
    if (name.startsWith('persist:')) return options.clearStorage(name);
    const cleared = storageName;
    // The browser forgets remembered logins only with the partition that they belong to.
    timesCleared += 1;
    storageName = `${name}~${timesCleared}`;
    try {
      await options.clearStorage(cleared);
    } catch (error) {
      // What lived in its memory has gone with it.
      if (!(error instanceof GoneError)) throw error;
    }
  }

  return {
    rules,
    get ownUserAgent() {
      return ownUserAgent;
    },
    get storageName() {
      return storageName;
    },
    partition: {
      ...rules.setters,
      get userAgent() {
        return ownUserAgent ?? options.userAgent();
      },
      set userAgent(next) {
        ownUserAgent = next === options.userAgent() ? null : next;
      },
      clear,
      // Node's own keeps neither a cache nor cookies.
      async fetch(url, init) {
        await options.networkReady;
        return fetch(url, init);
      },
    },
  };
}
