/*
 * Runs each step of a notification as a script in a page, by sending a function's source to
 * `evaluate`. An id ties the scripts for showing, waiting and closing to the same notification.
 * Events come from `show` alone: `failed`, or else `show` followed by one of `click` and `close`.
 */
import { readFileSync } from 'node:fs';
import { createEmitter } from '../../emitter.ts';
import type { NotificationEvents, Notifications } from '../../system.ts';
import {
  canNotify,
  closeNotification,
  notificationEnd,
  showNotification,
} from '../page/notification.ts';
import { sourceOfCall } from '../page/source.ts';
import type { PlatformOptions } from './platform.ts';

/** Shows them by the browser, for systems that only let programs with a bundle of their own do it. */
export function browserNotifications({
  evaluate,
  icon,
}: Pick<PlatformOptions, 'evaluate' | 'icon'>): Notifications {
  // Read once and carried inside the URL, so the page needs no access to the file.
  const iconUrl = `data:image/png;base64,${readFileSync(icon, 'base64')}`;
  let lastId = 0;

  return {
    get supported() {
      // Asks the page anew at each access; a failed script counts as no support.
      return evaluate(sourceOfCall(canNotify)).then(Boolean, () => false);
    },
    create({ title, body, silent }) {
      const events = createEmitter<NotificationEvents>();
      lastId += 1;
      // Kept apart from `lastId`, which moves on with the next `create`.
      const id = lastId;

      async function show(): Promise<void> {
        const options = { body, silent, icon: iconUrl };
        try {
          await evaluate(sourceOfCall(showNotification, id, title, options));
        } catch (error) {
          events.emit('failed', error instanceof Error ? error : new Error(String(error)));
          return;
        }
        events.emit('show');
        // With the window that has shown it, it goes as well.
        const end = await evaluate(sourceOfCall(notificationEnd, id)).catch(() => 'close');
        events.emit(end === 'click' ? 'click' : 'close');
      }

      return {
        on: events.on,
        show: () => void show(),
        // Emits nothing itself, and a failure is ignored.
        close: () => void evaluate(sourceOfCall(closeNotification, id)).catch(() => {}),
      };
    },
  };
}
