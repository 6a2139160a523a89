import { randomUUID } from 'node:crypto';
import type { Notification, NotificationReadEvent } from '@qd/contracts/notification.ts';
import type { WsRead } from '@qd/contracts/realtime.ts';
import type { Language } from './operation.ts';
import { defineTable, type ServiceState } from './state.ts';

/** As it is kept: the Chinese texts, with the English ones beside them. */
export interface KeptNotification extends Notification {
  user_id: string;
  /** Of the session's event that it tells of. */
  seq?: number;
}

/** Those of all users, the oldest first. */
export const notifications = defineTable<KeptNotification>('notifications');

export type News = Omit<KeptNotification, 'notification_id' | 'channel' | 'created_at'> &
  Partial<Notification>;

/** Of all users together. */
const MAX_KEPT = 2_000;

/** Keeps it for the user's inbox and tells every client. */
export function notify(state: ServiceState, news: News): KeptNotification {
  const notification: KeptNotification = {
    notification_id: `n_${randomUUID()}`,
    channel: 'web',
    created_at: new Date(state.now()).toISOString(),
    ...news,
  };
  const kept = notifications(state);
  kept.set(notification.notification_id, notification);
  const [oldest] = kept.keys();
  if (kept.size > MAX_KEPT && oldest) kept.delete(oldest);
  const { user_id, seq: _seq, ...told } = notification;
  state.notifyUser(user_id, 'notify.created', told);
  return notification;
}

/** The user's own, the newest first. */
export function inboxOf(state: ServiceState, userId: string): KeptNotification[] {
  return [...notifications(state).values()]
    .filter(({ user_id, channel }) => user_id === userId && channel === 'web')
    .toReversed();
}

export function countUnread(state: ServiceState, userId: string): number {
  return inboxOf(state, userId).filter(({ read_at }) => !read_at).length;
}

export interface Reader {
  state: ServiceState;
  userId: string;
}

/** Marks what fits as read, and tells every client when that changed something. */
export function markRead(
  { state, userId }: Reader,
  fits: (notification: KeptNotification) => boolean,
  what: Pick<NotificationReadEvent, 'notification_ids' | 'all' | 'ref'>,
): number {
  const read_at = new Date(state.now()).toISOString();
  const unread = inboxOf(state, userId).filter((item) => !item.read_at && fits(item));
  for (const item of unread) notifications(state).set(item.notification_id, { ...item, read_at });
  const unread_count = countUnread(state, userId);
  if (unread.length > 0) {
    const event: NotificationReadEvent = { ...what, read_at, unread_count };
    state.notifyUser(userId, 'notify.read', event);
  }
  return unread_count;
}

/** Whoever has read a chat needs no notification of it any more, on no device. */
export function readNewsOf({ session_id, read_seq }: WsRead, reader: Reader): void {
  const ref = `session:${session_id}`;
  const isOfSession = (item: KeptNotification) => item.ref === ref;
  const isNewer = ({ seq = 0, read_at }: KeptNotification) => !read_at && seq > read_seq;
  const own = inboxOf(reader.state, reader.userId).filter(isOfSession);
  if (!own.some(isNewer)) markRead(reader, isOfSession, { ref });
}

/** As a list shows it: in one language. */
export function shownIn(language: Language, notification: KeptNotification): Notification {
  const { user_id: _user, seq: _seq, title_en, summary_en, ...shown } = notification;
  if (language === 'zh') return shown;
  return { ...shown, title: title_en ?? shown.title, summary: summary_en ?? shown.summary };
}
