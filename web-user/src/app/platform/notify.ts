import type { NotifyPort, SessionLink } from '@qd/core/platform/ports.ts';

export interface WebNotifyOptions {
  /** Told of clicks on notifications that belong to a session, or else to a route. */
  onOpenSession: (link: SessionLink) => void;
  onOpenRoute: (route: string) => void;
  Notification?: typeof globalThis.Notification;
  document?: Pick<Document, 'title' | 'visibilityState'>;
  focusWindow?: () => void;
}

/** The browser's notifications, shown while the page is out of sight. The title holds the badge. */
export function createWebNotify({
  onOpenSession,
  onOpenRoute,
  // Some browsers have no notifications, whatever the type says.
  Notification: facility = globalThis.Notification as typeof Notification | undefined,
  document = globalThis.document,
  focusWindow = () => window.focus(),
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
    async show({ title, body, tag, sessionId, route }) {
      if (facility?.permission !== 'granted' || document.visibilityState === 'visible') return;

      let notification: Notification;
      try {
        notification = new facility(title, { body, tag });
      } catch {
        // Phones offer the class and refuse to make one.
        return;
      }
      notification.addEventListener('click', () => {
        focusWindow();
        notification.close();
        if (sessionId) onOpenSession({ sessionId });
        else if (route) onOpenRoute(route);
      });
    },
    setBadge(count) {
      if (document.title !== badgeTitle) plainTitle = document.title;
      document.title = count > 0 ? `(${count}) ${plainTitle}` : plainTitle;
      // Read back, since the page trims its title.
      badgeTitle = document.title;
    },
  };
}
