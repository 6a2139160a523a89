import type { NotifyRequest } from '@qd/core/ipc/records.ts';
import type { NotifyPort, SessionLink } from '@qd/core/platform/ports.ts';

interface BrowserFacility {
  Notification?: typeof globalThis.Notification;
  focusWindow?: () => void;
}

export interface WebNotifyOptions extends BrowserFacility {
  /** Told of clicks on notifications that belong to a session, or else to a route. */
  onOpenSession: (link: SessionLink) => void;
  onOpenRoute: (route: string) => void;
  document?: Pick<Document, 'title' | 'visibilityState'>;
}

/** Shows a notification of the browser, if the user allows that. A click also brings up the page. */
export function showBrowserNotification(
  { title, body, tag }: Pick<NotifyRequest, 'title' | 'body' | 'tag'>,
  onClick: () => void,
  {
    // Some browsers have no notifications, whatever the type says.
    Notification: facility = globalThis.Notification as typeof Notification | undefined,
    focusWindow = () => window.focus(),
  }: BrowserFacility = {},
): void {
  if (facility?.permission !== 'granted') return;

  let notification: Notification;
  try {
    // One that takes the place of another is news, too.
    const options = { body, tag, renotify: tag !== undefined };
    notification = new facility(title, options);
  } catch {
    // Phones offer the class and refuse to make one.
    return;
  }
  notification.addEventListener('click', () => {
    focusWindow();
    notification.close();
    onClick();
  });
}

/** The browser's notifications, shown while the page is out of sight. The title holds the badge. */
export function createWebNotify({
  onOpenSession,
  onOpenRoute,
  Notification: facility = globalThis.Notification as typeof Notification | undefined,
  document = globalThis.document,
  focusWindow,
}: WebNotifyOptions): NotifyPort {
  let plainTitle = '';
  let badgeTitle: string | undefined;

  return {
    permission: async () => facility?.permission ?? 'denied',
    async requestPermission() {
      if (!facility) return 'denied';
      // Older browsers answer through a callback alone.
      const answer = (await facility.requestPermission()) as NotificationPermission | undefined;
      return answer ?? facility.permission;
    },
    async show({ sessionId, route, ...notification }) {
      if (document.visibilityState === 'visible') return;
      const open = () => {
        if (sessionId) onOpenSession({ sessionId });
        else if (route) onOpenRoute(route);
      };
      showBrowserNotification(notification, open, { Notification: facility, focusWindow });
    },
    setBadge(count) {
      if (document.title !== badgeTitle) plainTitle = document.title;
      document.title = count > 0 ? `(${count}) ${plainTitle}` : plainTitle;
      // Read back, since the page trims its title.
      badgeTitle = document.title;
    },
  };
}
