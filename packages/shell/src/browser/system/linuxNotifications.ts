import { setTimeout as delay } from 'node:timers/promises';
import dbus from 'dbus-next';
import { createEmitter } from '../../emitter.ts';
import type { NotificationEvents, Notifications } from '../../system.ts';
import type { Bus, BusTarget } from './dbus.ts';

const SERVICE: BusTarget = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

/** The action that a click on the notification itself stands for. */
const DEFAULT_ACTION = 'default';

/** A service that hasn't answered by then hangs: even a slow desktop has started it. */
const ANSWER_MS = 60_000;

export function linuxNotifications(
  bus: Bus | null,
  app: { name: () => string; icon: string },
): Notifications {
  const shown = new Map<unknown, ReturnType<typeof createEmitter<NotificationEvents>>>();
  // Asking starts the service where it is installed but has had nothing to do yet.
  const answer = Promise.resolve(bus?.call(SERVICE, 'GetCapabilities')).then(
    (capabilities) => capabilities !== undefined,
    () => false,
  );
  const supported = Promise.race([answer, delay(ANSWER_MS, false, { ref: false })]);

  bus?.onSignal({ ...SERVICE, member: 'ActionInvoked' }, ([id]) => shown.get(id)?.emit('click'));
  bus?.onSignal({ ...SERVICE, member: 'NotificationClosed' }, ([id]) => {
    shown.get(id)?.emit('close');
    shown.delete(id);
  });

  return {
    supported,
    create({ title, body = '', silent = false }) {
      const events = createEmitter<NotificationEvents>();
      let id: Promise<unknown> | null = null;

      async function show(): Promise<unknown> {
        if (!bus) throw new Error('There is no message bus.');
        const hints = { 'suppress-sound': new dbus.Variant('b', silent) };
        const actions = [DEFAULT_ACTION, ''];
        const [own] = await bus.call(SERVICE, 'Notify', 'susssasa{sv}i', [
          app.name(),
          0,
          app.icon,
          title,
          escapeMarkup(body),
          actions,
          hints,
          -1,
        ]);
        shown.set(own, events);
        events.emit('show');
        return own;
      }

      return {
        on: events.on,
        show() {
          id ??= show();
          id.catch((error: unknown) => {
            events.emit('failed', error instanceof Error ? error : new Error(String(error)));
          });
        },
        close() {
          // One that never showed has nothing to close.
          id?.then(async (own) => bus?.call(SERVICE, 'CloseNotification', 'u', [own])).catch(
            () => {},
          );
        },
      };
    },
  };
}

/** The service takes a body for markup. */
function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
