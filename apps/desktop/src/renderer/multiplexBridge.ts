import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { EventChannel } from '@qd/core/ipc/channels.ts';
import { createListeners, type Listeners } from '@qd/core/listeners.ts';

interface Channel {
  listeners: Listeners<unknown>;
  end: () => void;
}

/** The same bridge with one subscription at the host per channel, however many listen here. */
export function multiplexBridge(bridge: DesktopBridge): DesktopBridge {
  const channels = new Map<EventChannel, Channel>();

  function subscribe(name: EventChannel): Channel {
    const listeners = createListeners<unknown>();
    const channel = { listeners, end: bridge.on(name, listeners.emit) };
    channels.set(name, channel);
    return channel;
  }

  return {
    ...bridge,
    on(name, listener) {
      const channel = channels.get(name) ?? subscribe(name);
      // A function that is registered twice is called twice.
      const remove = channel.listeners.add((payload) =>
        listener(payload as Parameters<typeof listener>[0]),
      );
      return () => {
        remove();
        if (channel.listeners.size > 0 || channels.get(name) !== channel) return;
        channels.delete(name);
        channel.end();
      };
    },
  };
}
