import type { Partition } from '../partition.ts';
import { createPartitionRules, type PartitionRules } from '../partitionRules.ts';

export interface BrowserPartition {
  readonly partition: Partition;
  readonly rules: PartitionRules;
  /** Null while it is the browser's own. */
  readonly ownUserAgent: string | null;
}

export interface BrowserPartitionOptions {
  userAgent: () => string;
  /** Resolves once this process goes the system's way to the network. */
  networkReady: Promise<void>;
  clear: () => Promise<void>;
}

export function createBrowserPartition(options: BrowserPartitionOptions): BrowserPartition {
  const rules = createPartitionRules();
  let ownUserAgent: string | null = null;

  return {
    rules,
    get ownUserAgent() {
      return ownUserAgent;
    },
    partition: {
      ...rules.setters,
      get userAgent() {
        return ownUserAgent ?? options.userAgent();
      },
      set userAgent(next) {
        ownUserAgent = next === options.userAgent() ? null : next;
      },
      clear: options.clear,
      // Node's own keeps neither a cache nor cookies.
      async fetch(url, init) {
        await options.networkReady;
        return fetch(url, init);
      },
    },
  };
}
