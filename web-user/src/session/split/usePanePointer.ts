import { useEffect, type RefObject } from 'react';
import { focusActiveComposer } from './focusActiveComposer.ts';
import { startPaneDrag, swallowClick } from './paneDrag.ts';
import type { PaneActions } from './usePaneActions.ts';
import { panesIn } from './usePaneLayout.ts';

/** The pane's own. What stands in a chat has headers, too. */
const HEADER = '.head, .pg-hd';
/** Controls in a pane's header that a press is for. By its title the pane can be carried, too. */
const HEADER_CONTROLS =
  'a, button:not(.chat-title), input, textarea, select, [role="button"], [role="dialog"]';

/**
 * Lets a press on a pane that isn't in use bring it into use, and do nothing else; and a pane be
 * carried by its header.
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
      const { cell, sessionPane } = pane.dataset;
      const index = Number(cell);
      const isWaiting = sessionPane !== '' && pane.dataset.paneActive === undefined;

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
        activate(index);
        // The press goes through the composer, which takes none yet.
        const composer = pane.querySelector('.cp')?.getBoundingClientRect();
        if (composer && event.clientY >= composer.top) focusActiveComposer();
      }
    }

    element.addEventListener('pointerdown', onPointerDown, true);
    return () => element.removeEventListener('pointerdown', onPointerDown, true);
  }, [grid, isSplit, activate, swap]);
}
