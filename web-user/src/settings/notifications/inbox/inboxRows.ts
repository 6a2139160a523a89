import type { Notification } from '@qd/contracts/notification.ts';
import type { TextPair } from '@qd/core/text.ts';
import { notificationRoute, notificationTarget } from '../notificationRoute.ts';
import { inboxTexts } from './inboxTexts.ts';

/** One row of the inbox. */
export interface NotificationGroup {
  /** The newest notification of the row. */
  head: Notification;
  ids: string[];
  unreadIds: string[];
}

/**
 * Of some requests the service tells twice, since older clients know one of the two kinds alone. Such
 * a pair is one row.
 */
export function groupNotifications(items: readonly Notification[]): NotificationGroup[] {
  const groups: NotificationGroup[] = [];
  /** Rows that still lack their other half. */
  const waiting = new Map<string, NotificationGroup>();
  for (const item of items) {
    const key = pairKey(item);
    const other = key === undefined ? undefined : waiting.get(key);
    const isPair = other !== undefined && other.head.kind !== item.kind;
    const group = isPair ? other : { head: item, ids: [], unreadIds: [] };
    group.ids.push(item.notification_id);
    if (!item.read_at) group.unreadIds.push(item.notification_id);
    if (!isPair) groups.push(group);
    if (key === undefined) continue;
    if (isPair) waiting.delete(key);
    else waiting.set(key, group);
  }
  return groups;
}

function pairKey({ kind, ref, title, summary = '' }: Notification): string | undefined {
  const mayPair = kind === 'approval' || kind === 'takeover_required';
  return mayPair && ref && title?.trim() ? [ref, title, summary].join('|') : undefined;
}

/** The second line: what happened, or else where. */
export function groupSummary(
  { head: { summary, project_id = '' } }: Pick<NotificationGroup, 'head'>,
  projectNames: ReadonlyMap<string, string>,
): string {
  return summary?.trim() || projectNames.get(project_id)?.trim() || '';
}

/** Where the user has to go for what no page of the interface shows. */
export function desktopOnlyHint(notification: Pick<Notification, 'ref'>): TextPair | undefined {
  const { type } = notificationTarget(notification);
  if (type === 'sync_conflict') return inboxTexts.onDesktop;
  return type === 'handoff' ? inboxTexts.seeOnDesktop : undefined;
}

/** The page that a row opens. */
export function rowRoute({ head }: Pick<NotificationGroup, 'head'>): string | undefined {
  return desktopOnlyHint(head) ? undefined : notificationRoute(head);
}
