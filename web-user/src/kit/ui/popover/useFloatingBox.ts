import { useCallback, useId, useLayoutEffect, useState, type RefObject } from 'react';
import { returnFocus } from '../lendFocus.ts';
import { useLatest } from '../useLatest.ts';
import { isTextField } from '../writing.ts';
import { useDismiss } from './useDismiss.ts';
import { useMenuPlacement, type MenuPlacementOptions } from './useMenuPlacement.ts';

export interface FloatingBoxOptions {
  onClose: () => void;
  /** The trigger. It is told whether its box is open. */
  anchor: RefObject<HTMLElement | null>;
  /** More elements that may be pressed without closing the box. */
  inside?: readonly RefObject<Element | null>[];
  placement: MenuPlacementOptions;
  /** Something in front of the box has the user's attention. Nothing closes it meanwhile. */
  isHeld?: boolean;
}

export interface FloatingBox {
  /** For the element that the trigger controls. */
  id: string;
  /** The element in which to draw it. */
  container: Element;
  /**
   * To what had the focus before, such as a text field from which a shortcut opened the box, else to
   * the trigger, or to the message that the trigger belongs to.
   */
  giveFocusBack: () => void;
}

/** What an open menu or popover does besides showing its content. */
export function useFloatingBox(
  box: RefObject<HTMLElement | null>,
  { onClose, anchor, inside = [], placement, isHeld = false }: FloatingBoxOptions,
): FloatingBox {
  const id = useId();
  const [container] = useState(() => anchor.current?.closest('dialog[open]') ?? document.body);
  const [focusBack] = useState(() => refToFocus(anchor));
  const latestClose = useLatest(onClose);

  useDismiss(!isHeld, onClose, [box, anchor, ...inside], { focusBack });
  useMenuPlacement(box, anchor, placement);

  const { sheet, isFree } = placement;
  useLayoutEffect(() => {
    // The bars of a phone's browser come and go, and a sheet moves along with them.
    if (sheet || isFree) return undefined;
    const close = () => {
      // A tablet's keyboard has come up for a field in the box.
      const isForField =
        isTextField(document.activeElement) && box.current?.matches(':focus-within');
      if (!isForField) latestClose.current();
    };
    window.addEventListener('resize', close);
    return () => window.removeEventListener('resize', close);
  }, [box, sheet, isFree, latestClose]);

  useLayoutEffect(() => {
    const trigger = anchor.current;
    trigger?.setAttribute('aria-expanded', 'true');
    trigger?.setAttribute('aria-controls', id);
    // A double click opens the box; its second half must not close it again.
    const keepOpen = (event: MouseEvent) => {
      if (event.detail > 1) event.stopPropagation();
    };
    trigger?.addEventListener('click', keepOpen);
    return () => {
      trigger?.removeEventListener('click', keepOpen);
      trigger?.setAttribute('aria-expanded', 'false');
      trigger?.removeAttribute('aria-controls');
    };
  }, [anchor, id]);

  const giveFocusBack = useCallback(() => returnFocus(focusBack.current), [focusBack]);
  return { id, container, giveFocusBack };
}

function refToFocus(anchor: RefObject<HTMLElement | null>): RefObject<HTMLElement | null> {
  const { activeElement, body } = document;
  return {
    get current() {
      const isThere = activeElement instanceof HTMLElement && activeElement.isConnected;
      return isThere && activeElement !== body ? activeElement : anchor.current;
    },
  };
}
