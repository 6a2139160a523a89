import { useEffect, useState } from 'react';

const OPEN_DIALOG = 'dialog[open], .scrim.on';
const FLOATING = [
  ...['dialog', 'alertdialog', 'menu', 'listbox'].map((role) => `[role="${role}"]`),
  '.qd-menu',
  '.menu-layer',
];
/** What the page draws above everything else: menus and lists hang on the body, dialogs anywhere. */
const OVERLAYS = [...FLOATING.map((kind) => `body > ${kind}:not([hidden])`), OPEN_DIALOG].join();

/** Whether a menu or dialog of the page is open. */
export function useOverlayOpen(enabled: boolean): boolean {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    if (!enabled) return undefined;
    let frame: number | undefined;
    function look(): void {
      frame = undefined;
      setOpen(document.querySelector(OVERLAYS) !== null);
    }
    const observer = new MutationObserver(() => {
      frame ??= requestAnimationFrame(look);
    });
    look();
    observer.observe(document.body, {
      childList: true,
      subtree: true,
      attributeFilter: ['open', 'hidden', 'class'],
    });
    return () => {
      observer.disconnect();
      if (frame !== undefined) cancelAnimationFrame(frame);
      setOpen(false);
    };
  }, [enabled]);
  return isOpen;
}
