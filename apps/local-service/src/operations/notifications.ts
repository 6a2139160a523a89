/*
 * Answers the calls that page through a user's inbox and mark items in it as read. The user comes
 * from the call's context, not from its parameters, so a caller reaches only their own inbox.
 * Paging relies on the inbox being ordered newest first: `cursor` walks towards older items,
 * `after` towards newer ones.
 */
import type {
  ListNotificationsResponse,
  MarkNotificationsReadResponse,
} from '@qd/contracts/notification.ts';
import {
  countUnread,
  inboxOf,
  markRead,
  shownIn,
  type KeptNotification,
} from '../notifications.ts';
import type { OperationHandlers } from '../operation.ts';
import { invalid, readFlag, readInteger, readText } from '../params.ts';

const USUAL_PAGE = 50;

/** The user's inbox. */
export const notificationHandlers = {
  'notify.ListNotifications'(params, { state, user, language }): ListNotificationsResponse {
    const channel = readText(params, 'channel') ?? 'web';
    const isUnreadOnly = readFlag(params, 'unread_only') ?? false;
    const limit = readInteger(params, 'limit') ?? USUAL_PAGE;
    const after = readText(params, 'after');
    const cursor = readText(params, 'cursor');
    const own = inboxOf(state, user.user_id);
    // Positions are looked up in the unfiltered inbox, so a cursor still holds when its item has
    // been read in the meantime and `unread_only` would drop it. An unknown id gives -1: as
    // `cursor` that starts at the newest item, as `after` it leaves nothing.
    const place = (id: string) => own.findIndex(({ notification_id }) => notification_id === id);
    const isWanted = (item: KeptNotification) =>
      item.channel === channel && !(isUnreadOnly && item.read_at);

    // What came since a notification is told towards now: the next page goes on from its newest.
    const rest =
      after === undefined
        ? own.slice(cursor === undefined ? 0 : place(cursor) + 1).filter(isWanted)
        : own.slice(0, Math.max(0, place(after))).filter(isWanted);
    // With `after` the page is cut from the old end. For an inbox of 4, 3, 2, 1, `after` 1 and a
    // limit of 2, `rest` is 4, 3, 2, the page is 3, 2, and the cursor is 3.
    const items = after === undefined ? rest.slice(0, limit) : rest.slice(-limit);
    const last = after === undefined ? items.at(-1) : items[0];

    return {
      items: items.map((item) => shownIn(language, item)),
      page: rest.length > items.length ? { next_cursor: last?.notification_id } : {},
      unread_count: countUnread(state, user.user_id),
    };
  },

  'notify.MarkRead'(params, { state, user }): MarkNotificationsReadResponse {
    const reader = { state, userId: user.user_id };
    // `all` wins: any ids sent along with it are ignored.
    if (readFlag(params, 'all')) {
      return { unread_count: markRead(reader, () => true, { all: true }) };
    }
    const ids = params.notification_ids;
    if (!Array.isArray(ids)) throw invalid('notification_ids');
    // Ids are compared without conversion, so an entry that isn't a string matches nothing; only
    // the list handed on to `markRead` is turned into strings.
    const named = new Set<unknown>(ids);
    const fits = ({ notification_id }: { notification_id: string }) => named.has(notification_id);
    return { unread_count: markRead(reader, fits, { notification_ids: ids.map(String) }) };
  },
} satisfies OperationHandlers;
