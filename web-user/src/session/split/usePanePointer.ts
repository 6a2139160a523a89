import { useEffect, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { focusPressedField } from './focusActiveComposer.ts';
import { startPaneDrag, swallowClick } from './paneDrag.ts';
import type { PaneActions } from './usePaneActions.ts';
import { panesIn } from './usePaneLayout.ts';

/** The pane's own. What stands in a chat has headers, too. */
const HEADER = '.head, .pg-hd';
/** Controls in a pane's header that a press is for. By its title the pane can be carried, too. */
const HEADER_CONTROLS =
  'a, button:not(.chat-title), input, textarea, select, [role="button"], [role="dialog"]';

/**
 * Lets a press on a pane that isn't in use bring it into use, and do nothing else, but that one writes on in
 * a text field that was pressed. Files that are dragged there do the same. By its header, a pane is carried.
 */
export function usePanePointer(
  grid: RefObject<HTMLElement | null>,
  isSplit: boolean,
  { activate, swap }: PaneActions,
): void {
  useEffect(() => {
    const element = grid.current;
    if (!element || !isSplit) return undefined;

    function onPointerDown(event: PointerEvent): void {
      const target = event.target as Element;
      const pane = target.closest<HTMLElement>('.pg-p');
      if (!pane || event.button !== 0) return;
      const index = Number(pane.dataset.cell);
      const isWaiting = isOutOfUse(pane);

      if (target.closest(HEADER)) {
        if (target.closest(HEADER_CONTROLS)) return;
        startPaneDrag(pane, event, {
          panes: panesIn(element),
          onPress: () => isWaiting && activate(index),
          onSwap: swap,
        });
      } else if (isWaiting) {
        event.stopPropagation();
        swallowClick(500);
        flushSync(() => activate(index));
        focusPressedField(event);
      }
    }

    function onDragEnter({ target, dataTransfer }: DragEvent): void {
      const pane = (target as Element).closest<HTMLElement>('.pg-p');
      if (!pane || !dataTransfer?.types.includes('Files')) return;
      if (isOutOfUse(pane)) activate(Number(pane.dataset.cell));
    }

    const listeners = new AbortController();
    const asFirst = { capture: true, signal: listeners.signal };
    element.addEventListener('pointerdown', onPointerDown, asFirst);
    element.addEventListener('dragenter', onDragEnter, asFirst);
    return () => listeners.abort();
  }, [grid, isSplit, activate, swap]);
}

const isOutOfUse = ({ dataset }: HTMLElement): boolean =>
  dataset.sessionPane !== '' && dataset.paneActive === undefined;
