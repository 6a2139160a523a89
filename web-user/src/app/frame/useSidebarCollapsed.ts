import { useCallback, useEffect, useRef, useState } from 'react';
import { usePlatform } from '../platform/PlatformProvider.tsx';

/** Whether the user has put the sidebar away, and the way to change that. */
export type SidebarState = readonly [isCollapsed: boolean, setCollapsed: SetCollapsed];
export type SetCollapsed = (next: boolean | ((isCollapsed: boolean) => boolean)) => void;

const AREA = 'layout';
const KEY = 'sidebarCollapsed';

/** Remembers the choice on this computer. */
export function useSidebarCollapsed(): SidebarState {
  const { storage } = usePlatform();
  const [isCollapsed, setIsCollapsed] = useState(false);
  // Known before the next render, for two changes in a row.
  const current = useRef(false);
  const hasChosen = useRef(false);

  const adopt = useCallback((next: boolean) => {
    current.current = next;
    setIsCollapsed(next);
  }, []);

  useEffect(() => {
    let isMounted = true;
    storage.get(AREA, KEY).then(
      (stored) => {
        if (isMounted && !hasChosen.current && typeof stored === 'boolean') adopt(stored);
      },
      // Without the memory the sidebar shows.
      () => undefined,
    );
    return () => {
      isMounted = false;
    };
  }, [storage, adopt]);

  const setCollapsed = useCallback<SetCollapsed>(
    (next) => {
      hasChosen.current = true;
      const chosen = typeof next === 'function' ? next(current.current) : next;
      if (chosen === current.current) return;
      adopt(chosen);
      // The choice holds for this page all the same.
      storage.set(AREA, KEY, chosen).catch(() => undefined);
    },
    [storage, adopt],
  );

  return [isCollapsed, setCollapsed];
}
