/*
 * Lays a modal dialog over the page and holds the focus in it until the caller takes it away. The
 * overlay keeps no open state: Escape and a press beside the dialog just call `onClose`.
 */
import {
  useLayoutEffect,
  useRef,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
} from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { classNames, closeByEscape, useLatest } from '#kit/ui/index.ts';
import './shortcuts.css';

const FOCUSABLE = 'button:enabled, input:enabled, [tabindex="0"]';

export interface ShortcutOverlayProps {
  label: string;
  className: string;
  onClose: () => void;
  children: ReactNode;
}

/** A dialog over the whole page, in which the focus stays. The first `data-autofocus` gets it. */
export function ShortcutOverlay({ label, className, onClose, children }: ShortcutOverlayProps) {
  const dialog = useRef<HTMLDivElement>(null);
  const latestClose = useLatest(onClose);

  // Depends on the ref, not on `onClose`: a new function from the parent would otherwise run this
  // again and pull the focus back to the first `data-autofocus`.
  useLayoutEffect(() => {
    dialog.current?.querySelector<HTMLElement>('[data-autofocus]')?.focus({ preventScroll: true });
    return closeByEscape(() => latestClose.current());
  }, [latestClose]);

  function closeByPress({ target, currentTarget }: PointerEvent): void {
    // Presses inside the dialog bubble up to here too, but with another target.
    if (target === currentTarget) onClose();
  }

  function keepFocus(event: KeyboardEvent): void {
    if (event.key !== 'Tab' || isComposing(event.nativeEvent)) return;
    const stops = [...(dialog.current?.querySelectorAll<HTMLElement>(FOCUSABLE) ?? [])].filter(
      (element) => element.checkVisibility(),
    );
    const current = stops.findIndex((element) => element === document.activeElement);
    // Of three stops, Tab leaves from 2 and Shift+Tab from 0; between them the browser moves the
    // focus itself. -1 means that the focus is on no stop, such as on the dialog itself after a
    // press on its text.
    const leaves = current === -1 || current === (event.shiftKey ? 0 : stops.length - 1);
    if (!leaves) return;
    event.preventDefault();
    stops.at(event.shiftKey ? -1 : 0)?.focus();
  }

  return (
    <div className="kb-ov" onPointerDown={closeByPress}>
      <div
        ref={dialog}
        className={classNames('kb-dlg', className)}
        role="dialog"
        aria-modal
        aria-label={label}
        // A press on its text leaves the focus inside.
        tabIndex={-1}
        onKeyDown={keepFocus}
      >
        {children}
      </div>
    </div>
  );
}
