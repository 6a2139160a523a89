import { useLayoutEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../classNames.ts';
import { useWideLayout } from '../media.ts';
import './float.css';
import './Popover.css';
import { SheetGrip, SheetScrim } from './menuSheet.tsx';
import type { Align, Side } from './placement.ts';
import { useFloatingBox } from './useFloatingBox.ts';

const FOCUSABLE = ':is(a[href], button, input, select, textarea):enabled:not([tabindex="-1"])';

export interface PopoverProps {
  open: boolean;
  onClose: () => void;
  /** The trigger. It is told whether its popover is open. */
  anchor: RefObject<HTMLElement | null>;
  label: string;
  side?: Side;
  align?: Align;
  gap?: number;
  /** False leaves the focus where it is. */
  autoFocus?: boolean;
  /** A question in front of it has the user's attention: it stays until that is answered. */
  isHeld?: boolean;
  /** It doesn't need its trigger: without one in view it stands in the middle, and a new size of the window moves it. */
  isFree?: boolean;
  className?: string;
  children: ReactNode;
}

/**
 * A small panel of controls beside its trigger, on a phone a sheet like a menu. What has `data-autofocus`
 * in it gets the focus.
 */
export function Popover({ open, ...props }: PopoverProps) {
  const sheet = !useWideLayout();
  return open ? <OpenPopover key={sheet ? 'sheet' : 'panel'} {...props} sheet={sheet} /> : null;
}

function OpenPopover({
  onClose,
  anchor,
  label,
  side = 'down',
  align = 'start',
  gap = side === 'up' ? 8 : 6,
  autoFocus = true,
  isHeld,
  isFree = false,
  sheet,
  className,
  children,
}: Omit<PopoverProps, 'open'> & { sheet: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  const scrim = useRef<HTMLDivElement>(null);
  const { id, container, giveFocusBack } = useFloatingBox(box, {
    onClose,
    anchor,
    inside: [scrim],
    isHeld,
    placement: { at: undefined, side, align, gap, sameWidth: false, sheet, isFree },
  });

  useLayoutEffect(() => {
    const element = box.current;
    const first = element?.querySelector<HTMLElement>('[data-autofocus]') ?? element;
    if (autoFocus) first?.focus({ preventScroll: true });
    return () => {
      if (element?.contains(document.activeElement)) giveFocusBack();
    };
  }, [autoFocus, giveFocusBack]);

  function leaveByTab(event: KeyboardEvent): void {
    if (event.key !== 'Tab') return;
    const way = event.shiftKey
      ? Node.DOCUMENT_POSITION_PRECEDING
      : Node.DOCUMENT_POSITION_FOLLOWING;
    const stops = [...(box.current?.querySelectorAll(FOCUSABLE) ?? [])];
    const { activeElement } = document;
    if (stops.some((stop) => activeElement && activeElement.compareDocumentPosition(stop) & way)) {
      return;
    }
    // The browser goes on from here to what stands beside the trigger.
    anchor.current?.focus();
    onClose();
  }

  return createPortal(
    <>
      {sheet && <SheetScrim ref={scrim} onClose={onClose} />}
      <div
        ref={box}
        id={id}
        role="dialog"
        aria-label={label}
        tabIndex={-1}
        className={classNames('qd-pop', sheet && 'is-sheet', className)}
        onKeyDown={leaveByTab}
      >
        {sheet && <SheetGrip onClose={onClose} />}
        {children}
      </div>
    </>,
    container,
  );
}
