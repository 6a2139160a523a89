/*
 * Answers the two inbox operations from the one array `kept`, which `markRead` changes in place.
 * Paging relies on the order of that array, newest first, and takes notification ids as its
 * cursors.
 */
import type {
  ListNotificationsResponse,
  MarkNotificationsReadResponse,
  Notification,
} from '@qd/contracts/notification.ts';

const PAGE_SIZE = 50;
const START_MS = Date.parse('2026-01-01T00:00:00Z');

/** Unread, and the newer the higher its number. */
export function fakeNotification(n: number, fields: Partial<Notification> = {}): Notification {
  return {
    notification_id: `n${String(n).padStart(3, '0')}`,
    ...{ channel: 'web', kind: 'session_completed', ref: `session:s${n}` },
    created_at: new Date(START_MS + n * 60_000).toISOString(),
    ...fields,
  };
}

/** A service's inbox, with its answers by operation. `kept` is the newest first. */
export function fakeNotifications(kept: Notification[]) {
  const countUnread = () => kept.filter(({ read_at }) => !read_at).length;
  const placeOf = (id: unknown) => kept.findIndex(({ notification_id }) => notification_id === id);

  function list({
    after,
    cursor,
    unread_only,
  }: Record<string, unknown>): ListNotificationsResponse {
    const isWanted = ({ read_at }: Notification) => !unread_only || !read_at;
    // `after` asks for what is newer than an id, `cursor` for what is older. The place is looked
    // up before filtering, so it may be that of a read one.
    const rest = after
      ? kept.slice(0, placeOf(after)).filter(isWanted)
      : kept.slice(cursor ? placeOf(cursor) + 1 : 0).filter(isWanted);
    // Either way the page is the 50 nearest to the given id. Of n120 to n001, `after` n010 gives
    // n060 to n011 and the next cursor n060.
    const items = after ? rest.slice(-PAGE_SIZE) : rest.slice(0, PAGE_SIZE);
    const last = after ? items[0] : items.at(-1);
    const hasMore = last !== undefined && rest.length > items.length;
    // Copies, so that marking as read later doesn't alter a page already handed out.
    return {
      items: structuredClone(items),
      page: hasMore ? { next_cursor: last.notification_id } : {},
      unread_count: countUnread(),
    };
  }

  function markRead(request: Record<string, unknown>): MarkNotificationsReadResponse {
    const ids = request.notification_ids as string[] | undefined;
    for (const item of kept) {
      // Without ids everything is marked, with an empty list nothing. An earlier `read_at` stays.
      if (ids?.includes(item.notification_id) ?? true) item.read_at ??= item.created_at;
    }
    return { unread_count: countUnread() };
  }

  return { 'notify.ListNotifications': list, 'notify.MarkRead': markRead };
}
