import { useCallback, useState } from 'react';
import { closeAllPopovers, returnFocus, useLatest } from '#kit/ui/index.ts';

export type OverlayKind = 'help' | 'palette';

interface Overlay {
  kind: OverlayKind;
  /** Had the focus before, and the trigger of the menu in which that was: the menu closes. */
  from: readonly (Element | null)[];
}

/** Which of the two overlays is open, and who gets the focus back. */
export function useOverlay() {
  const [overlay, setOverlay] = useState<Overlay | null>(null);
  const latest = useLatest(overlay);

  const close = useCallback(() => {
    const from = latest.current?.from;
    setOverlay(null);
    returnFocus(from?.find((element) => element?.isConnected));
  }, [latest]);

  const toggle = useCallback(
    (kind: OverlayKind) => {
      if (latest.current?.kind === kind) {
        close();
        return;
      }
      closeAllPopovers();
      setOverlay({ kind, from: latest.current ? latest.current.from : focusOwners() });
    },
    [close, latest],
  );

  return { kind: overlay?.kind, toggle, close, isOpen: () => latest.current !== null };
}

function focusOwners(): (Element | null)[] {
  const { activeElement } = document;
  const menuId = activeElement?.closest('[role="menu"]')?.id;
  const trigger = menuId ? document.querySelector(`[aria-controls="${CSS.escape(menuId)}"]`) : null;
  return [activeElement, trigger];
}
