import type { Notification } from '@qd/contracts/notification.ts';
import type { TextPair } from '@qd/core/text.ts';
import { notificationRoute, notificationTarget } from '../notificationRoute.ts';
import { createTwinFinder } from '../notificationTwins.ts';
import { inboxTexts } from './inboxTexts.ts';

/** One row of the inbox. */
export interface NotificationGroup {
  /** The newest notification of the row. */
  head: Notification;
  ids: string[];
  unreadIds: string[];
}

/** One row for each, but for a request that is told twice. */
export function groupNotifications(items: readonly Notification[]): NotificationGroup[] {
  const groups: NotificationGroup[] = [];
  const findTwin = createTwinFinder<NotificationGroup>();
  for (const item of items) {
    const own: NotificationGroup = { head: item, ids: [], unreadIds: [] };
    const twin = findTwin(item, own);
    const group = twin ?? own;
    group.ids.push(item.notification_id);
    if (!item.read_at) group.unreadIds.push(item.notification_id);
    if (!twin) groups.push(own);
  }
  return groups;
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
