import type { WindowState } from '@qd/core/ipc/records.ts';
import { useEffect, useState } from 'react';
import { usePlatform } from '../platform/PlatformProvider.tsx';

/** The state of the desktop window. Null until it is known, and in a browser. */
export function useWindowState(): WindowState | null {
  const { window: port } = usePlatform();
  const [state, setState] = useState<WindowState | null>(null);

  useEffect(() => {
    if (!port) return undefined;
    let isAsking = true;
    const stop = port.onStateChanged((changed) => {
      isAsking = false;
      setState(changed);
    });
    port.getState().then(
      // A change that came meanwhile is newer than the answer.
      (answer) => isAsking && setState(answer),
      () => undefined,
    );
    return () => {
      isAsking = false;
      stop();
    };
  }, [port]);
  return state;
}
