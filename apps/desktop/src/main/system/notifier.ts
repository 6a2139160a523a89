import type { NotifyRequest } from '@qd/core/ipc/records.ts';
import type { Notifications, SystemNotification } from '@qd/shell/system.ts';
import type { NotifyAuth } from './notifyAuth.ts';

export interface NotifierOptions {
  notifications: Notifications;
  notifyAuth: Pick<NotifyAuth, 'observe'>;
  openSession: (target: { sessionId: string }) => void;
  openRoute: (route: string) => void;
}

const MAX_LIVE_NOTIFICATIONS = 50;

/**
 * Shows system notifications and follows the user's clicks on them. A new one takes the place of
 * those with the same tag.
 */
export function createNotifier(
  options: NotifierOptions,
): (request: NotifyRequest) => Promise<void> {
  const { notifications, notifyAuth, openSession, openRoute } = options;
  /** Those that may still be clicked or replaced, oldest first, with their tags. */
  const live = new Map<SystemNotification, string | undefined>();

  function closeTagged(tag: string): void {
    for (const [notification, ownTag] of live) {
      if (ownTag !== tag) continue;
      live.delete(notification);
      notification.close();
    }
  }

  return async ({ title, body, sessionId, tag, route }) => {
    if (!(await notifications.supported)) return;
    if (tag !== undefined) closeTagged(tag);

    const notification = notifications.create({ title, ...(body && { body }) });
    live.set(notification, tag);
    const [oldest] = live.keys();
    if (live.size > MAX_LIVE_NOTIFICATIONS) live.delete(oldest!);

    notification.on('show', () => notifyAuth.observe('shown'));
    notification.on('close', () => live.delete(notification));
    notification.on('failed', () => {
      live.delete(notification);
      notifyAuth.observe('failed');
    });
    notification.on('click', () => {
      live.delete(notification);
      if (sessionId !== undefined) openSession({ sessionId });
      else if (route !== undefined) openRoute(route);
    });
    notification.show();
  };
}
