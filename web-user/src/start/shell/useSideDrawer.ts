import { useMemo, useState } from 'react';
import { useLocation } from 'react-router';

/** The sidebar of a narrow window, which lies over the page until the user goes to another one. */
export interface SideDrawer {
  isOpen: boolean;
  open: () => void;
  close: () => void;
  toggle: () => void;
  /** Put away where it stands beside the page. */
  isHidden: boolean;
  setHidden: (isHidden: boolean) => void;
}

export function useSideDrawer(): SideDrawer {
  const { pathname } = useLocation();
  /** Where it was opened. */
  const [path, setPath] = useState<string | null>(null);
  if (path !== null && path !== pathname) setPath(null);
  const [isHidden, setHidden] = useState(false);

  return useMemo(
    () => ({
      isOpen: path === pathname,
      open: () => setPath(pathname),
      close: () => setPath(null),
      toggle: () => setPath((openPath) => (openPath === null ? pathname : null)),
      isHidden,
      setHidden,
    }),
    [path, pathname, isHidden],
  );
}
