import { APP_ORIGIN } from '../origin.ts';
import type { Download, PageReply, Partition, PermissionRule, RequestInfo } from '../partition.ts';
import { createPartitionRules } from '../partitionRules.ts';

export interface FakePartition extends Partition {
  readonly clearedTimes: number;
  /** Makes the next `clear` reject. */
  clearError: Error | null;
  /** A request of a page. Rejects, as in a page, when it is refused or its handler fails. */
  request: (url: string, request?: FakeRequest) => Promise<PageReply>;
  /** The headers that reach the service when a page opens a WebSocket. */
  socketHeaders: (url: string, headers: Record<string, string>) => Headers;
  mayUse: PermissionRule;
  mayDownload: (download: Download) => boolean;
}

/** Without fields: a `fetch` by the packaged pages. */
export type FakeRequest = Partial<Omit<RequestInfo, 'url'>> & {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  signal?: AbortSignal;
};

export function createFakePartition(
  name: string,
  fetch: Partition['fetch'],
  record: (call: string) => void,
): FakePartition {
  const rules = createPartitionRules();
  let clearedTimes = 0;

  const partition: FakePartition = {
    ...rules.setters,
    userAgent: 'Mozilla/5.0 (X11; Linux x86_64) Chrome/156.0.0.0 Safari/537.36',
    fetch,
    clearError: null,
    get clearedTimes() {
      return clearedTimes;
    },
    async clear() {
      record(`partition.clear ${name}`);
      if (partition.clearError) throw partition.clearError;
      clearedTimes += 1;
    },
    async request(url, request = {}) {
      const { frameOrigin = APP_ORIGIN, resourceType = 'fetch', method = 'GET', body } = request;
      const reply = await rules.answer(
        { url, frameOrigin, resourceType },
        {
          url,
          method,
          headers: new Headers(request.headers),
          body: body === undefined ? null : new Blob([body]).stream(),
          signal: request.signal ?? new AbortController().signal,
        },
      );
      if (!reply) throw new TypeError('Failed to fetch');
      return reply;
    },
    socketHeaders(url, headers) {
      const sent = new Headers(headers);
      return rules.socketHeaders(url, sent) ?? sent;
    },
    mayUse: rules.mayUse,
    mayDownload: rules.mayDownload,
  };
  return partition;
}
