import type { Notification } from '@qd/contracts/notification.ts';
import type { NotifyRequest } from '@qd/core/ipc/records.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { cutText, type TextPair } from '@qd/core/text.ts';
import type { GoTo } from '#app/navigation.ts';
import { showBrowserNotification } from '#app/platform/notify.ts';
import type { Preferences } from '#app/preferences/index.ts';
import { currentLang, translate } from '#kit/text/language.ts';
import { isCategoryEnabled, notificationCategory, notificationTitle } from './notificationKinds.ts';
import { INBOX_ROUTE, notificationRoute, notificationTarget } from './notificationRoute.ts';
import { createTwinFinder } from './notificationTwins.ts';

/** A notification, with how things stood when it came. */
export interface NewNotification {
  notification: Notification;
  preferences: Preferences;
  /** The page that was open. */
  path: string;
}

export interface NotificationDelivery {
  deliver: (news: NewNotification) => void;
  /** Drops what has waited to be told together. */
  cancel: () => void;
}

export interface DeliveryOptions {
  platform: Pick<Platform, 'caps' | 'notify'>;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  isVisible: () => boolean;
  goTo: GoTo;
  showInBrowser?: typeof showBrowserNotification;
}

/** Agents that end together are told of together, once none has followed for this long. */
export const DONE_BATCH_MS = 800;

const manyDone: TextPair = { zh: '{n} 个任务已完成', en: '{n} tasks completed' };

/** What the host takes. */
const MAX_TITLE = 256;
const MAX_BODY = 2000;

/** Decides what becomes a notification of the system, and shows it. All of them are in the inbox. */
export function createNotificationDelivery(options: DeliveryOptions): NotificationDelivery {
  const { platform, scheduler, isVisible, goTo, showInBrowser = showBrowserNotification } = options;
  const { isClient } = platform.caps;
  const findTwin = createTwinFinder<true>();
  let done: NewNotification[] = [];
  let timer: TimerHandle | undefined;

  function isInView({ notification, path }: NewNotification): boolean {
    return isVisible() && notificationRoute(notification)?.split('?')[0] === path;
  }

  function show(request: NotifyRequest, route: string): void {
    if (!isClient) showInBrowser(request, () => goTo(route));
    // What can't be shown is still in the inbox.
    else platform.notify.show(request).catch(() => undefined);
  }

  function showOne(news: NewNotification): void {
    if (isInView(news)) return;
    const { notification } = news;
    const route = notificationRoute(notification) ?? INBOX_ROUTE;
    const { type, id } = notificationTarget(notification);
    const request: NotifyRequest = {
      title: cutText(notificationTitle(notification, currentLang()), MAX_TITLE),
      body: cutText(notification.summary ?? '', MAX_BODY),
      tag: isClient ? hostTag(notification) : notification.notification_id,
      ...(type === 'session' && id ? { sessionId: id } : { route }),
    };
    show(request, route);
  }

  function showDone(): void {
    const batch = done;
    done = [];
    const [first] = batch;
    if (first && batch.length === 1) return showOne(first);
    const titles = batch
      .slice(0, 2)
      .map(({ notification }) => notificationTitle(notification, currentLang()));
    const request: NotifyRequest = {
      title: translate(manyDone, { n: batch.length }),
      body: cutText(titles.join(' · '), MAX_BODY),
      tag: 'done-batch',
      route: INBOX_ROUTE,
    };
    show(request, INBOX_ROUTE);
  }

  return {
    deliver(news) {
      const { notification, preferences } = news;
      if (!preferences.browser || notification.read_at) return;
      if (!isCategoryEnabled(notification, preferences) || isInView(news)) return;
      if (notificationCategory(notification) !== 'done') {
        // One request is told once.
        if (!findTwin(notification, true)) showOne(news);
        return;
      }
      done.push(news);
      scheduler.clearTimeout(timer);
      timer = scheduler.setTimeout(showDone, DONE_BATCH_MS);
    },
    cancel() {
      scheduler.clearTimeout(timer);
      done = [];
    },
  };
}

/** The host replaces one with the same tag: of a chat, the latest end counts. */
function hostTag({ kind, ref, notification_id }: Notification): string {
  return kind === 'session_completed' && ref ? `${kind}:${ref}` : notification_id;
}
