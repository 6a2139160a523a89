import type {
  ListNotificationsRequest,
  ListNotificationsResponse,
  Notification,
} from '@qd/contracts/notification.ts';
import { readPages } from '@qd/core/api/pages.ts';

export type ListNotifications = (
  request: ListNotificationsRequest,
) => Promise<ListNotificationsResponse>;

export interface InboxNewsOptions {
  list: ListNotifications;
  /** Gets what is new, page by page. */
  tell: (news: readonly Notification[]) => void;
}

export interface InboxNews {
  /** Tells what has come since the last time, and answers the newest page of all. */
  read: (isWanted: () => boolean) => Promise<ListNotificationsResponse | undefined>;
}

/** Finds what has come since the service was asked last. */
export function createInboxNews({ list, tell }: InboxNewsOptions): InboxNews {
  /** Null while there has never been one, undefined before the first answer. */
  let newestId: string | null | undefined;

  async function catchUp(from: string, isWanted: () => boolean): Promise<void> {
    for await (const { items, page } of readPages((after) => list({ after }), { from })) {
      tell(items);
      newestId = page?.next_cursor ?? items[0]?.notification_id ?? newestId;
      if (!isWanted()) return;
    }
  }

  return {
    async read(isWanted) {
      if (newestId) await catchUp(newestId, isWanted);
      if (!isWanted()) return undefined;
      const head = await list({});
      if (newestId === null) {
        const pages = await listOn({ list, first: head, isWanted });
        if (!isWanted()) return undefined;
        tell(pages.flatMap(({ items }) => items));
      }
      const newest = head.items[0]?.notification_id;
      // Another one has come between the two answers, and stands in the list already.
      if (newestId && newest && newest !== newestId) await catchUp(newestId, isWanted);
      newestId ??= newest ?? null;
      return head;
    },
  };
}

export interface ListOnOptions {
  list: ListNotifications;
  first: ListNotificationsResponse;
  isWanted: () => boolean;
  request?: ListNotificationsRequest;
  /** All by default. */
  pageCount?: number;
}

/** A first page with those that follow it. */
export async function listOn(options: ListOnOptions): Promise<ListNotificationsResponse[]> {
  const { list, first, isWanted, request, pageCount: maxPages } = options;
  const load = (cursor?: string) => (cursor ? list({ ...request, cursor }) : first);
  const pages: ListNotificationsResponse[] = [];
  for await (const page of readPages(load, { maxPages })) {
    pages.push(page);
    if (!isWanted()) break;
  }
  return pages;
}
