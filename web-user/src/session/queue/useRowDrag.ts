import { useRef, useState, type DragEvent, type KeyboardEvent } from 'react';
import { translate } from '#kit/text/language.ts';
import { announce, type Moves } from '#kit/ui/index.ts';
import { queueTexts } from './queueTexts.ts';

/** Not a text, which the composer below would take. */
const ROW_TYPE = 'application/x-queued-message';

interface DropPlace {
  id: string;
  side: 'before' | 'after';
}

/**
 * Lets rows change places: by their handles, with the pointer or the arrow keys, and by their menus.
 * `onMove` gets the new order.
 */
export function useRowDrag(ids: readonly string[], onMove: (ids: readonly string[]) => void) {
  const dragged = useRef<string>(undefined);
  const [place, setPlace] = useState<DropPlace>();

  function move(id: string, to: number): void {
    const from = ids.indexOf(id);
    if (from === -1 || to === from || to < 0 || to >= ids.length) return;
    onMove(ids.toSpliced(from, 1).toSpliced(to, 0, id));
    announce(translate(queueTexts.moved, { i: to + 1, n: ids.length }));
  }

  function end(): void {
    dragged.current = undefined;
    setPlace(undefined);
  }

  function movesOf(id: string): Moves {
    const at = ids.indexOf(id);
    return {
      up: at > 0 ? () => move(id, at - 1) : undefined,
      down: at < ids.length - 1 ? () => move(id, at + 1) : undefined,
    };
  }

  return {
    movesOf,

    handleProps: (id: string) => ({
      draggable: true,
      onDragStart({ currentTarget, dataTransfer }: DragEvent<HTMLElement>) {
        dragged.current = id;
        dataTransfer.effectAllowed = 'move';
        dataTransfer.setData(ROW_TYPE, id);
        const row = currentTarget.closest('li');
        if (row) dataTransfer.setDragImage(row, 0, row.offsetHeight / 2);
      },
      onDragEnd: end,
      onKeyDown(event: KeyboardEvent) {
        const step = event.key === 'ArrowUp' ? -1 : Number(event.key === 'ArrowDown');
        if (step === 0) return;
        event.preventDefault();
        move(id, ids.indexOf(id) + step);
      },
    }),

    rowProps: (id: string) => ({
      'data-drop': place?.id === id ? place.side : undefined,
      onDragOver(event: DragEvent<HTMLElement>) {
        if (!dragged.current) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
        const side = sideOf(event);
        if (place?.id !== id || place.side !== side) setPlace({ id, side });
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent<HTMLElement>) {
        if (!currentTarget.contains(relatedTarget as Node | null)) setPlace(undefined);
      },
      onDrop(event: DragEvent<HTMLElement>) {
        const moved = dragged.current;
        if (!moved) return;
        event.preventDefault();
        const gap = ids.indexOf(id) + Number(sideOf(event) === 'after');
        // The row leaves its own place first.
        move(moved, gap > ids.indexOf(moved) ? gap - 1 : gap);
        end();
      },
    }),
  };
}

function sideOf({ currentTarget, clientY }: DragEvent<HTMLElement>): DropPlace['side'] {
  const { top, height } = currentTarget.getBoundingClientRect();
  return clientY < top + height / 2 ? 'before' : 'after';
}
