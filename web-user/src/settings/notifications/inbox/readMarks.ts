import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { Notification, NotificationReadEvent } from '@qd/contracts/notification.ts';
import type { Store } from '@qd/core/stores/store.ts';
import type { InboxState } from './createInbox.ts';
import { applyReadEvent } from './inboxItems.ts';
import type { InboxPages } from './inboxPages.ts';
import type { InboxRequests } from './inboxRequests.ts';

export interface ReadMarksOptions {
  store: Store<InboxState>;
  pages: Pick<InboxPages, 'outdate' | 'refresh'>;
  markRead: InboxRequests['markRead'];
  opening: () => object | undefined;
  onFailure: (error: unknown) => void;
}

const countUnread = (items: readonly Notification[]): number =>
  items.filter(({ read_at }) => !read_at).length;

/** Marks notifications as read, here and as others have, and keeps the number of the unread ones. */
export function createReadMarks(options: ReadMarksOptions) {
  const { store, pages, markRead, opening, onFailure } = options;
  const { getState, setState } = store;
  /** Of the notifications that the service has told of. */
  let toldCount = 0;

  return {
    /** Whether that worked. */
    async mark(ids: readonly string[] | 'all'): Promise<boolean> {
      const own = opening();
      const isAll = ids === 'all';
      if (!isAll && ids.length === 0) return true;
      if (!own) return false;
      const firstToldCount = toldCount;
      let isCounted = true;
      pages.outdate();
      if (isAll) setState({ markingAll: true });
      try {
        const what = isAll ? { all: true as const } : { notification_ids: [...ids] };
        const { unread_count } = await markRead(what);
        if (own !== opening()) return false;
        const event = { ...what, read_at: new Date(serviceNow()).toISOString(), unread_count };
        const before = getState();
        const items = applyReadEvent(before.items, event);
        const marked = countUnread(before.items) - countUnread(items);
        const unread = isAll ? 0 : Math.max(0, before.unread - marked);
        setState({ items, unread });
        // The answer may be older than what is known here: others read, too, and what got lost is told again.
        isCounted = unread === unread_count;
        return true;
      } catch (error) {
        if (own === opening()) onFailure(error);
        return false;
      } finally {
        pages.outdate();
        if (isAll) setState({ markingAll: false });
        // Nobody can say whether the count in the answer knew of what was told meanwhile.
        if (toldCount !== firstToldCount || !isCounted) void pages.refresh({ evenUnseen: true });
      }
    },

    /** The service has told of a new notification. */
    noteNews: () => void (toldCount += 1),

    hear(event: NotificationReadEvent): void {
      pages.outdate();
      setState(({ items }) => ({
        items: applyReadEvent(items, event),
        unread: event.unread_count,
      }));
    },
  };
}
