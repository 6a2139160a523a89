import { execFileSync, spawn } from 'node:child_process';
import dbus from 'dbus-next';

/** A desktop's services, as far as the app talks to them, on a message bus of their own. */
export interface LinuxDesktop {
  /** For the variable `DBUS_SESSION_BUS_ADDRESS`. */
  address: string;
  bus: dbus.MessageBus;
  /** What has been shown, the latest last. */
  shown: readonly ShownNotification[];
  click: (notification: ShownNotification) => void;
  /** The names of the programs that have an icon. */
  trayIcons: readonly string[];
  close: () => void;
}

export interface ShownNotification {
  id: number;
  title: string;
  body: string;
}

class Notifications extends dbus.interface.Interface {
  readonly shown: ShownNotification[] = [];

  Notify(...[, , , title, body]: unknown[]): number {
    const id = this.shown.length + 1;
    this.shown.push({ id, title: String(title), body: String(body) });
    return id;
  }

  CloseNotification(): void {}

  GetCapabilities(): string[] {
    return ['actions', 'body'];
  }

  GetServerInformation(): string[] {
    return ['Test', 'Test', '1', '1.2'];
  }

  ActionInvoked(id: number): [number, string] {
    return [id, 'default'];
  }
}
Notifications.configureMembers({
  methods: {
    Notify: { inSignature: 'susssasa{sv}i', outSignature: 'u' },
    CloseNotification: { inSignature: 'u' },
    GetCapabilities: { outSignature: 'as' },
    GetServerInformation: { outSignature: 'ssss' },
  },
  signals: { ActionInvoked: { signature: 'us' } },
});

class TrayWatcher extends dbus.interface.Interface {
  readonly icons: string[] = [];

  RegisterStatusNotifierItem(name: string): void {
    this.icons.push(name);
  }
}
TrayWatcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } });

/** Whether this machine has the program that carries the messages. */
export function hasMessageBus(): boolean {
  try {
    execFileSync('dbus-daemon', ['--version'], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}

export async function startLinuxDesktop(): Promise<LinuxDesktop> {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const address = await new Promise<string>((resolve) => {
    daemon.stdout.once('data', (line) => resolve(String(line).trim()));
  });
  const bus = dbus.sessionBus({ busAddress: address });
  const notifications = new Notifications('org.freedesktop.Notifications');
  const watcher = new TrayWatcher('org.kde.StatusNotifierWatcher');
  bus.export('/org/freedesktop/Notifications', notifications);
  bus.export('/StatusNotifierWatcher', watcher);
  await bus.requestName('org.freedesktop.Notifications', 0);
  await bus.requestName('org.kde.StatusNotifierWatcher', 0);

  return {
    ...{ address, bus },
    shown: notifications.shown,
    click: ({ id }) => void notifications.ActionInvoked(id),
    trayIcons: watcher.icons,
    close() {
      bus.disconnect();
      daemon.kill();
    },
  };
}
