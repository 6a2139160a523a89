import type { Notification } from '@qd/contracts/notification.ts';

/** The page of all notifications, for those that lead to no item of their own. */
export const INBOX_ROUTE = '/settings/inbox';

/** What a notification is about: the type and the id of its `ref`, if that is a text after all. */
export function notificationTarget({ ref }: Pick<Notification, 'ref'>) {
  const [type, id = ''] = String(ref ?? '').split(':');
  return { type, id };
}

/** The page of the item that a notification is about. */
export function notificationRoute(
  notification: Pick<Notification, 'ref' | 'kind'>,
): string | undefined {
  const { type, id: plainId } = notificationTarget(notification);
  const id = encodeURIComponent(plainId);
  if (type === 'schedule' || type === 'schedule_run') {
    return type === 'schedule' && id ? `/schedules?task=${id}` : '/schedules';
  }
  if (!id) return undefined;
  switch (type) {
    case 'session':
      return `/sessions/${id}`;
    case 'project_env':
      return `/projects/${id}/env-setup`;
    case 'project':
      return `/projects/${id}`;
    case 'workspace':
      return notification.kind === 'desktop_traffic' ? '/computer' : '/projects';
    case 'subscription':
      return '/settings/account?anchor=billing';
    default:
      return undefined;
  }
}
