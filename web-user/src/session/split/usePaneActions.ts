import { useMemo } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { PlaceResult } from './placeSession.ts';
import type { SplitController } from './splitContext.ts';
import { clearCell, closePane, putInCell, swapCells } from './splitState.ts';
import type { PaneMotion } from './usePaneLayout.ts';

/** What can be done with the panes, by their places. The functions stay the same. */
export interface PaneActions {
  activate: (index: number) => void;
  close: (index: number) => void;
  /** The panes change places from where they stand now. */
  swap: (pane: HTMLElement, other: HTMLElement) => void;
  /** Shows a session in a pane, or the home page for null. */
  fill: (index: number, id: string | null) => void;
  /** Shows a session where it was dropped. */
  place: (placement: PlaceResult, id: string) => void;
  markGone: (id: string) => void;
}

export function usePaneActions(split: SplitController | null, motion: PaneMotion): PaneActions {
  const latest = useLatest(split);
  return useMemo(() => {
    const change = (act: (split: SplitController) => void) => latest.current && act(latest.current);
    return {
      activate: (index) =>
        change(({ view, commit }) => {
          const id = view.cells[index];
          if (id && index !== view.act) commit({ ...view, act: index }, id);
        }),
      close: (index) =>
        change(({ view, commit }) => {
          const { state, open } = closePane(view, index);
          commit(state, open);
        }),
      swap: (pane, other) =>
        change(({ view, commit }) => {
          motion.startFromHere([pane, other]);
          commit(swapCells(view, Number(pane.dataset.cell), Number(other.dataset.cell)));
        }),
      fill: (index, id) =>
        change(({ view, commit }) => {
          motion.expectNew();
          commit(id === null ? clearCell(view, index) : putInCell(view, index, id), id);
        }),
      place: ({ kind, state }, id) =>
        change(({ commit }) => {
          if (kind !== 'focus') motion.expectNew();
          commit(state, id);
        }),
      markGone: (id) => change(({ markGone }) => markGone(id)),
    };
  }, [latest, motion]);
}
