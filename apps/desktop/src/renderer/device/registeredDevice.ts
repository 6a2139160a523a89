import { createListeners } from '@qd/core/listeners.ts';
import type { RegisteredDevice } from '@qd/core/platform/ports.ts';

/** Holds the id that the service gave this computer, for the interface to read. */
export function createRegisteredDevice(): {
  port: RegisteredDevice;
  set: (deviceId: string | null) => void;
} {
  let current: string | null = null;
  const changes = createListeners<string | null>();
  return {
    port: { current: () => current, onChange: changes.add },
    set(deviceId) {
      if (deviceId === current) return;
      current = deviceId;
      changes.emit(deviceId);
    },
  };
}
