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
  /** Another one for each step, even if that leads to the same page again. */
  const { key } = useLocation();
  /** The step at which it was opened. */
  const [openKey, setOpenKey] = useState<string | null>(null);
  if (openKey !== null && openKey !== key) setOpenKey(null);
  const [isHidden, setHidden] = useState(false);

  return useMemo(
    () => ({
      isOpen: openKey === key,
      open: () => setOpenKey(key),
      close: () => setOpenKey(null),
      toggle: () => setOpenKey((open) => (open === null ? key : null)),
      isHidden,
      setHidden,
    }),
    [openKey, key, isHidden],
  );
}
