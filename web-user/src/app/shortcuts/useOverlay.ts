import { useCallback, useState } from 'react';
import { closeAllPopovers, useLatest } from '#kit/ui/index.ts';

export type OverlayKind = 'help' | 'palette';

interface Overlay {
  kind: OverlayKind;
  /** Had the focus before. */
  from: Element | null;
}

/** Which of the two overlays is open, and who gets the focus back. */
export function useOverlay() {
  const [overlay, setOverlay] = useState<Overlay | null>(null);
  const latest = useLatest(overlay);

  const close = useCallback(() => {
    const from = latest.current?.from;
    setOverlay(null);
    if (from instanceof HTMLElement && from.isConnected) from.focus({ preventScroll: true });
  }, [latest]);

  const toggle = useCallback(
    (kind: OverlayKind) => {
      if (latest.current?.kind === kind) {
        close();
        return;
      }
      closeAllPopovers();
      setOverlay({ kind, from: latest.current ? latest.current.from : document.activeElement });
    },
    [close, latest],
  );

  return { kind: overlay?.kind, toggle, close, isOpen: () => latest.current !== null };
}
