import type { Notification, NotificationReadEvent } from '@qd/contracts/notification.ts';
import { compareTexts, type Language } from '@qd/core/text.ts';

/** Each notification once and as it came last, the newest first. */
export function mergeNotifications(
  items: readonly Notification[],
  incoming: readonly Notification[],
): readonly Notification[] {
  const byId = new Map([...items, ...incoming].map((item) => [item.notification_id, item]));
  return [...byId.values()].toSorted(
    (a, b) =>
      compareTexts(b.created_at, a.created_at) ||
      compareTexts(b.notification_id, a.notification_id),
  );
}

/** The same list when it holds nothing unread that the event names. */
export function applyReadEvent(
  items: readonly Notification[],
  { all, notification_ids, ref, read_at }: NotificationReadEvent,
): readonly Notification[] {
  const ids = new Set(notification_ids);
  const isMeant = (item: Notification) =>
    !item.read_at && (all || ids.has(item.notification_id) || (ref && item.ref === ref));
  if (!items.some(isMeant)) return items;
  return items.map((item) => (isMeant(item) ? { ...item, read_at } : item));
}

/** A push carries both languages, and a list one: this makes the first like the second. */
export function preferEnglishText(
  { title_en, summary_en, ...notification }: Notification,
  language: Language,
): Notification {
  if (language !== 'en') return notification;
  return {
    ...notification,
    ...(title_en && { title: title_en }),
    ...(summary_en && { summary: summary_en }),
  };
}
