import { useRef, type CSSProperties, type ReactNode } from 'react';
import { useParams } from 'react-router';
import { classNames } from '#kit/ui/index.ts';
import { Pane, type PaneProps } from './Pane.tsx';
import './split.css';
import { useSplitView } from './splitContext.ts';
import { SplitDropOverlay } from './SplitDropOverlay.tsx';
import { cellSpan } from './splitGeometry.ts';
import { EMPTY_SPLIT, isSplit, type SplitState } from './splitState.ts';
import { usePaneActions } from './usePaneActions.ts';
import { usePaneLayout } from './usePaneLayout.ts';
import { usePanePointer } from './usePanePointer.ts';

export interface SplitGridProps extends Pick<PaneProps, 'renderSession'> {
  /** The page on which tasks begin. */
  children?: ReactNode;
}

/**
 * The page of a chat or the home page, or several of them side by side. All routes of such pages
 * render it, so that what stays in view goes on as it is.
 */
export function SplitGrid({ renderSession, children }: SplitGridProps) {
  const split = useSplitView();
  const { sessionId = null } = useParams();
  const view = split?.view ?? EMPTY_SPLIT;
  const isOn = isSplit(view);
  const cells = cellsOf(view, split ? split.routeId : sessionId);

  const grid = useRef<HTMLDivElement>(null);
  const keys = cells.map(({ paneKey }) => paneKey);
  const { columns, motion } = usePaneLayout(grid, view, keys);
  const actions = usePaneActions(split, motion);
  usePanePointer(grid, isOn, actions);

  const tracks = { '--columns': 2 * columns, '--rows': Math.ceil(view.n / columns) };
  return (
    <div
      ref={grid}
      className={classNames('pg', isOn && 'is-split')}
      style={isOn ? (tracks as CSSProperties) : undefined}
    >
      {/* In an order that never changes: an element that moves in the page would begin anew. */}
      {cells
        .toSorted((a, b) => (a.paneKey < b.paneKey ? -1 : 1))
        .map(({ paneKey, ...cell }) => (
          <Pane
            key={paneKey}
            {...cell}
            paneKey={paneKey}
            view={cell.id === null ? view : undefined}
            isSplit={isOn}
            span={cellSpan(view.n, columns, cell.index)}
            renderSession={renderSession}
            actions={actions}
          >
            {cell.id === null && cell.isActive ? children : undefined}
          </Pane>
        ))}
      {split?.available && split.drag && (
        <SplitDropOverlay grid={grid} split={split} drag={split.drag} onPlace={actions.place} />
      )}
    </div>
  );
}

interface Cell {
  index: number;
  id: string | null;
  isActive: boolean;
  /** The same for as long as the pane's content is. */
  paneKey: string;
}

function cellsOf(view: SplitState, routeId: string | null): Cell[] {
  const shown = isSplit(view) ? view.cells : [routeId];
  return shown.map((id, index) => {
    const isActive = index === view.act;
    return { index, id, isActive, paneKey: id ?? (isActive ? ':home' : `:empty${index}`) };
  });
}
