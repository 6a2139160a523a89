import { useLayoutEffect, useRef, type RefObject, type SyntheticEvent } from 'react';
import { closeByEscape } from '../popover/escape.ts';
import { returnFocus } from '../lendFocus.ts';
import { useLatest } from '../useLatest.ts';

export interface ModalOptions {
  /** The user wants to leave. The element stays until its owner no longer draws it. */
  onClose: () => void;
  /** Puts the focus where the user begins. */
  focus: (dialog: HTMLDialogElement) => void;
  /** Runs before the element goes; what it returns, after. The same function each time. */
  onLeave?: (dialog: HTMLDialogElement) => () => void;
}

export interface ModalProps {
  ref: RefObject<HTMLDialogElement | null>;
  onCancel: (event: SyntheticEvent) => void;
}

/** Keeps a dialog element open over everything else for as long as it is drawn. */
export function useModal({ onClose, focus, onLeave }: ModalOptions): ModalProps {
  const ref = useRef<HTMLDialogElement>(null);
  const latest = useLatest({ onClose, focus });

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return undefined;
    const cameFrom = document.activeElement;
    if (typeof element.showModal === 'function') element.showModal();
    else element.open = true;
    latest.current.focus(element);
    // Cancelling the dialog's own event isn't enough: on a second Escape the browser closes it all
    // the same.
    const undoEscape = closeByEscape(() => latest.current.onClose());

    return () => {
      undoEscape();
      const afterLeaving = onLeave?.(element);
      if (element.open) element.close?.();
      returnFocus(cameFrom);
      afterLeaving?.();
    };
  }, [latest, onLeave]);

  return {
    ref,
    onCancel(event) {
      // A file picker inside the dialog sends an event of this name too.
      if (event.target !== event.currentTarget) return;
      event.preventDefault();
      onClose();
    },
  };
}
