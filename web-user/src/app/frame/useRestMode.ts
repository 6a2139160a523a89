import type { WindowState } from '@qd/core/ipc/records.ts';
import { useEffect, useRef } from 'react';
import { createRestMode, type RestMode } from './restMode.ts';
import { usePageActivity } from './usePageActivity.ts';

/** A short look at another window doesn't stop anything. */
const REST_DELAY_MS = 3000;

/** Rests the page while its window is hidden or the user works in another one. */
export function useRestMode(windowState: WindowState | null): void {
  const { visible, focused: isPageFocused } = usePageActivity();
  const isFocused = windowState?.focused ?? isPageFocused;
  const restMode = useRef<RestMode>(undefined);

  useEffect(() => {
    const created = createRestMode(document);
    restMode.current = created;
    return created.dispose;
  }, []);

  useEffect(() => {
    if (!visible || isFocused) {
      restMode.current?.set(!visible);
      return undefined;
    }
    const timer = setTimeout(() => restMode.current?.set(true), REST_DELAY_MS);
    return () => clearTimeout(timer);
  }, [visible, isFocused]);
}
