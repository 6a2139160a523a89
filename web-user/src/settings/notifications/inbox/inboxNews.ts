import type {
  ListNotificationsRequest,
  ListNotificationsResponse,
  Notification,
} from '@qd/contracts/notification.ts';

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
  /** What comes from now on is news; what was there at first is not. */
  readonly hasBegun: boolean;
}

/** Finds what has come since the service was asked last. */
export function createInboxNews({ list, tell }: InboxNewsOptions): InboxNews {
  /** Null while there has never been one, undefined before the first answer. */
  let newestId: string | null | undefined;

  async function catchUp(from: string, isWanted: () => boolean): Promise<void> {
    let after: string | undefined = from;
    while (after && isWanted()) {
      const { items, page } = await list({ after });
      tell(items);
      newestId = page?.next_cursor ?? items[0]?.notification_id ?? newestId;
      after = page?.next_cursor === after ? undefined : page?.next_cursor;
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
      newestId ??= head.items[0]?.notification_id ?? null;
      return head;
    },
    get hasBegun() {
      return newestId !== undefined;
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
  const { list, first, isWanted, request, pageCount = Infinity } = options;
  const pages = [first];
  let cursor = first.page?.next_cursor;
  while (cursor && pages.length < pageCount && isWanted()) {
    const next = await list({ ...request, cursor });
    pages.push(next);
    cursor = next.page?.next_cursor;
  }
  return pages;
}
