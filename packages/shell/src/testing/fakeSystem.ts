import { createEmitter, type Emitter } from '../emitter.ts';
import type { MenuItem } from '../menu.ts';
import type {
  NotificationEvents,
  Notifications,
  System,
  SystemEvents,
  SystemNotification,
  Tray,
  TrayOptions,
} from '../system.ts';

export interface FakeSystem extends System {
  readonly emit: Emitter<SystemEvents>['emit'];
  /** What the clipboard and the screen hold. */
  clipboard: Uint8Array | null;
  screen: Uint8Array | null;
  /** Makes opening addresses and files reject. */
  openError: Error | null;
  hasKeyStore: boolean;
  readonly notifications: Notifications & { supported: Promise<boolean> };
  /** Those that were shown, oldest first. */
  readonly shownNotifications: readonly FakeNotification[];
  /** Whether the system has a place for tray icons. */
  hasTray: boolean;
  /** Null while the host has none. */
  readonly tray: FakeTray | null;
}

export interface FakeNotification extends SystemNotification {
  readonly title: string;
  readonly body?: string;
  /** The user clicks or closes it, or the system refuses it. */
  readonly emit: Emitter<NotificationEvents>['emit'];
}

export interface FakeTray extends Tray, Omit<TrayOptions, 'menu'> {
  readonly menu: readonly MenuItem[];
}

export function createFakeSystem(record: (call: string) => void): FakeSystem {
  const events = createEmitter<SystemEvents>();
  const shownNotifications: FakeNotification[] = [];
  let tray: FakeTray | null = null;

  async function open(call: string): Promise<void> {
    record(call);
    if (system.openError) throw system.openError;
  }

  const system: FakeSystem = {
    on: events.on,
    emit: events.emit,
    clipboard: null,
    screen: null,
    openError: null,
    hasKeyStore: true,
    hasTray: true,
    shownNotifications,
    get tray() {
      return tray;
    },
    openExternal: (url) => open(`openExternal ${url}`),
    openFile: (file) => open(`openFile ${file}`),
    showFile: (file) => open(`showFile ${file}`),
    clipboardImage: async () => system.clipboard,
    captureScreen: async () => system.screen,
    toJpeg: async (png) => png.subarray(0, Math.ceil(png.length / 2)),
    secrets: {
      available: async () => system.hasKeyStore,
      async encrypt(text) {
        if (!system.hasKeyStore) throw new Error('There is no key store.');
        return Buffer.from(`locked:${text}`).toReversed();
      },
      async decrypt(data) {
        const text = Buffer.from(data.toReversed()).toString();
        if (!system.hasKeyStore || !text.startsWith('locked:')) throw new Error('Wrong key.');
        return text.slice('locked:'.length);
      },
    },
    notifications: {
      supported: Promise.resolve(true),
      create({ title, body }) {
        const own = createEmitter<NotificationEvents>();
        record(`notification.create ${title}`);
        const notification: FakeNotification = {
          on: own.on,
          emit: own.emit,
          title,
          body,
          show() {
            shownNotifications.push(notification);
            queueMicrotask(() => own.emit('show'));
          },
          close: () => queueMicrotask(() => own.emit('close')),
        };
        return notification;
      },
    },
    hasTrayArea: async () => system.hasTray,
    createTray(options) {
      if (tray) throw new Error('There is a tray already.');
      record('tray.create');
      let isRegistered = false;
      let menu = options.menu ?? [];
      const own: FakeTray = {
        icon: options.icon,
        template: options.template,
        tooltip: options.tooltip,
        onClick: options.onClick,
        get menu() {
          return menu;
        },
        get active() {
          return isRegistered && tray === own;
        },
        setMenu: (items) => {
          menu = items;
        },
        remove() {
          if (tray !== own) return;
          record('tray.remove');
          tray = null;
        },
      };
      tray = own;
      // The system answers in a later turn.
      queueMicrotask(() => {
        isRegistered = system.hasTray;
      });
      return own;
    },
  };
  return system;
}
