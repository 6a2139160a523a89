import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { EventChannel } from '@qd/core/ipc/channels.ts';

interface Channel {
  listeners: Set<(payload: unknown) => void>;
  end: () => void;
}

/** The same bridge with one subscription at the host per channel, however many listen here. */
export function multiplexBridge(bridge: DesktopBridge): DesktopBridge {
  const channels = new Map<EventChannel, Channel>();

  function subscribe(name: EventChannel): Channel {
    const listeners: Channel['listeners'] = new Set();
    const end = bridge.on(name, (payload) => {
      // oxlint-disable-next-line unicorn/no-useless-spread -- a listener may add or remove one
      for (const listener of [...listeners]) listener(payload);
    });
    const channel = { listeners, end };
    channels.set(name, channel);
    return channel;
  }

  return {
    ...bridge,
    on(name, listener) {
      const channel = channels.get(name) ?? subscribe(name);
      // A function that is registered twice is called twice.
      const own = (payload: unknown) => listener(payload as Parameters<typeof listener>[0]);
      channel.listeners.add(own);
      return () => {
        if (!channel.listeners.delete(own) || channel.listeners.size > 0) return;
        channels.delete(name);
        channel.end();
      };
    },
  };
}
