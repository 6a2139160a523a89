import dbus from 'dbus-next';

export interface Bus {
  /** Answers the values of the reply. */
  call: (
    target: BusTarget,
    member: string,
    signature?: string,
    body?: unknown[],
  ) => Promise<unknown[]>;
  /** Returns the removal of the listener. */
  onSignal: (
    from: Pick<BusTarget, 'interface'> & { path?: string; member: string },
    listener: (body: unknown[]) => void,
  ) => () => void;
  hasOwner: (name: string) => Promise<boolean>;
  /** The library's own, for what exports objects. */
  readonly connection: dbus.MessageBus;
}

export interface BusTarget {
  destination: string;
  path: string;
  interface: string;
}

const DAEMON: BusTarget = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** The desktop's message bus; null where there is none. */
export async function connectBus(): Promise<Bus | null> {
  let connection: dbus.MessageBus;
  try {
    // The library knows abstract addresses only by a native module. Node itself can do them.
    const address = process.env.DBUS_SESSION_BUS_ADDRESS?.replace(
      'unix:abstract=',
      'unix:socket=\0',
    );
    connection = dbus.sessionBus(address === undefined ? {} : { busAddress: address });
    await new Promise<void>((resolve, reject) => {
      connection.on('connect', resolve);
      connection.on('error', reject);
    });
  } catch {
    return null;
  }

  async function call(
    target: BusTarget,
    member: string,
    signature = '',
    body: unknown[] = [],
  ): Promise<unknown[]> {
    const reply = await connection.call(new dbus.Message({ ...target, member, signature, body }));
    return reply?.body ?? [];
  }

  return {
    connection,
    call,
    onSignal(from, listener) {
      const { path, member } = from;
      const rule = [
        `type='signal',interface='${from.interface}',member='${member}'`,
        path && `path='${path}'`,
      ]
        .filter(Boolean)
        .join(',');
      let isListening = true;
      const onMessage = (message: dbus.Message): void => {
        const isWanted =
          message.interface === from.interface &&
          message.member === member &&
          (path === undefined || message.path === path);
        if (!isWanted) return;
        // Whoever waits for a reply that came just before goes first, and may be who listens here.
        setImmediate(() => {
          if (isListening) listener(message.body);
        });
      };
      connection.on('message', onMessage);
      // Fails only with the connection, on which nothing comes any more.
      call(DAEMON, 'AddMatch', 's', [rule]).catch(() => {});
      return () => {
        isListening = false;
        connection.off('message', onMessage);
        // At worst it brings messages that nobody listens to.
        call(DAEMON, 'RemoveMatch', 's', [rule]).catch(() => {});
      };
    },
    hasOwner: async (name) => (await call(DAEMON, 'NameHasOwner', 's', [name]))[0] === true,
  };
}
