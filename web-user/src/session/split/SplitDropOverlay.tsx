import { useState, type DragEvent, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, Status } from '#kit/ui/index.ts';
import { placeSessionInSplit, type PlaceResult } from './placeSession.ts';
import { usePaneTitle, type ChatDrag, type SplitController } from './splitContext.ts';
import { cellRect, dropZoneAt, hitCell } from './splitGeometry.ts';
import { isSplit } from './splitState.ts';
import { splitTexts as texts } from './splitTexts.ts';
import { panesIn } from './usePaneLayout.ts';

const actionTexts = { focus: texts.focus, open: texts.openHere, split: texts.addPane };

type Placement = PlaceResult & { kind: keyof typeof actionTexts };

export interface SplitDropOverlayProps {
  grid: RefObject<HTMLElement | null>;
  split: SplitController;
  drag: ChatDrag;
  onPlace: (placement: Placement, id: string) => void;
}

/** Takes a dragged chat, and shows where it would go. */
export function SplitDropOverlay({ grid, split, drag, onPlace }: SplitDropOverlayProps) {
  const t = useT();
  const { view, routeId, endDrag } = split;
  const currentTitle = usePaneTitle(routeId);
  const [area] = useState(() => {
    const element = isSplit(view) ? grid.current : grid.current?.closest('main');
    return element?.getBoundingClientRect();
  });
  const [preview, setPreview] = useState<Placement | null>(null);
  if (!area) return null;

  function placementAt({ clientX: x, clientY: y }: DragEvent): Placement | null {
    const [left, top] = [(x - area!.left) / area!.width, (y - area!.top) / area!.height];
    const target = isSplit(view)
      ? {
          cell: hitCell(
            panesIn(grid.current).map((pane) => pane.getBoundingClientRect()),
            x,
            y,
          ),
        }
      : { zone: dropZoneAt(left, top, area!.height) };
    const result = placeSessionInSplit(view, drag.id, target, routeId);
    return result.kind === 'none' ? null : (result as Placement);
  }

  function onDragOver(event: DragEvent): void {
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    const next = placementAt(event);
    setPreview((shown) => (isSame(shown, next) ? shown : next));
  }

  function onDrop(event: DragEvent): void {
    event.preventDefault();
    const placement = placementAt(event) ?? preview;
    endDrag();
    if (placement) onPlace(placement, drag.id);
  }

  const place = (index: number, { n, dir }: PlaceResult['state']) => {
    const { left, top, width, height } = cellRect(n, dir, index, area.width);
    return {
      left: `${left * 100}%`,
      top: `${top * 100}%`,
      width: `${width * 100}%`,
      height: `${height * 100}%`,
    };
  };
  const action = preview && t(actionTexts[preview.kind]);
  return (
    <div
      className="pg-drop"
      style={{ left: area.left, top: area.top, width: area.width, height: area.height }}
      onDragEnter={onDragOver}
      onDragOver={onDragOver}
      onDragLeave={({ target, currentTarget }) => target === currentTarget && setPreview(null)}
      onDrop={onDrop}
    >
      {preview?.kind === 'split' && !isSplit(view) && (
        <div className="stay" style={place(1 - preview.act, preview.state)}>
          <span className="cut">{currentTitle}</span>
        </div>
      )}
      {preview && (
        <Status
          as="div"
          className={classNames('to', preview.kind === 'open' && 'is-all')}
          style={preview.kind === 'open' ? { inset: 0 } : place(preview.act, preview.state)}
          aria-label={`${action}：${drag.title}`}
        >
          <b>{action}</b>
          <span>
            <Icon name="chat" size={14} />
            <span className="cut">{drag.title}</span>
          </span>
        </Status>
      )}
    </div>
  );
}

function isSame(a: PlaceResult | null, b: PlaceResult | null): boolean {
  if (!a || !b) return a === b;
  const isSameGrid = a.state.n === b.state.n && a.state.dir === b.state.dir;
  return isSameGrid && a.kind === b.kind && a.act === b.act;
}
