import { useLocation } from 'react-router';
import { useShortcut, type ShortcutHandler } from '#app/shortcuts/index.ts';
import { focusActiveComposer } from './focusActiveComposer.ts';
import { useSplitView, type SplitController } from './splitContext.ts';
import { hasPanes } from './SplitProvider.tsx';
import { closePane, EMPTY_SPLIT, isSplit, resizeSplit, SPLIT_PANE_COUNTS } from './splitState.ts';

/** What the keys and the command menu do with the panes. */
export function SplitShortcuts() {
  const split = useSplitView();
  const { pathname } = useLocation();
  // Elsewhere the user wouldn't see what becomes of the panes.
  useLayoutShortcuts(split && hasPanes(pathname) ? split : null);

  const panes = split && isSplit(split.view) ? split : null;
  const close: ShortcutHandler | null = panes && {
    when: () => hasPanes(pathname),
    run() {
      const { state, open } = closePane(panes.view, panes.view.act);
      panes.commit(state, open);
      focusActiveComposer();
    },
  };
  useShortcut('paneOut', close);
  useShortcut('close', close);
  useShortcut('prevChat', panes && { run: () => step(panes, -1) });
  useShortcut('nextChat', panes && { run: () => step(panes, 1) });
  return null;
}

function useLayoutShortcuts(split: SplitController | null): void {
  const usable = split?.available ? split : null;
  const resizeTo = (count: number | undefined) => {
    if (!usable) return;
    const { view, routeId, commit } = usable;
    commit(count === undefined ? EMPTY_SPLIT : resizeSplit(view, count, 'c', routeId));
  };
  const [two, four, six] = SPLIT_PANE_COUNTS;

  useShortcut(
    'splitCycle',
    usable && { run: () => resizeTo(SPLIT_PANE_COUNTS.find((count) => count > usable.view.n)) },
  );
  useShortcut('split2', usable && { run: () => resizeTo(two) });
  useShortcut('split4', usable && { run: () => resizeTo(four) });
  useShortcut('split6', usable && { run: () => resizeTo(six) });
  useShortcut(
    'splitExit',
    usable && isSplit(usable.view) ? { run: () => resizeTo(undefined) } : null,
  );
}

function step({ view, commit }: SplitController, by: 1 | -1): void {
  const act = (view.act + by + view.n) % view.n;
  commit({ ...view, act }, view.cells[act]);
  focusActiveComposer();
}
