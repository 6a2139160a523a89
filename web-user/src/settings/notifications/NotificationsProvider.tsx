/*
 * Connects incoming notifications with the ways of telling the user. The inbox hands over each
 * notification, which goes to the delivery for desktop or browser and to `sayNotification` within
 * the app. Beside that, it starts the one-time question for permission for the signed-in user.
 */
import { useEffect, useMemo, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { usePreferences } from '#app/preferences/index.ts';
import { browserPage } from '#app/session-lists/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { useLatest } from '#kit/ui/index.ts';
import { askNotifyPermissionOnce } from './askNotifyPermissionOnce.ts';
import { createNotificationDelivery } from './createNotificationDelivery.ts';
import { InboxProvider } from './inbox/index.ts';
import { sayNotification } from './sayNotification.ts';

/** Tells the user of what happens, wherever they are: in the app, on the desktop, in the browser. */
export function NotificationsProvider({ children }: { children: ReactNode }) {
  const { platform, navigation } = useAppServices();
  const { userId, preferences } = usePreferences();
  const { pathname } = useLocation();
  // Lets `deliver` see the preferences and path of the moment a notification arrives, without
  // building a new delivery at each change of page.
  const latest = useLatest({ preferences, path: pathname });

  const delivery = useMemo(
    () =>
      createNotificationDelivery({
        platform,
        scheduler: sharedScheduler(),
        isVisible: browserPage.isVisible,
        goTo: navigation.goTo,
      }),
    [platform, navigation],
  );
  // Runs as the cleanup: what is still pending is dropped on unmount or when another delivery
  // takes over.
  useEffect(() => delivery.cancel, [delivery]);

  useEffect(() => {
    // Belongs to one run of the effect, so a change of user ends the earlier wait and not the new
    // one.
    let isAlive = true;
    const scheduler = sharedScheduler();
    void askNotifyPermissionOnce({ platform, scheduler, userId, isAlive: () => isAlive });
    return () => {
      isAlive = false;
    };
  }, [platform, userId]);

  return (
    <InboxProvider
      deliver={(notification) => {
        delivery.deliver({ notification, ...latest.current });
        sayNotification(notification, latest.current.path);
      }}
    >
      {children}
    </InboxProvider>
  );
}
