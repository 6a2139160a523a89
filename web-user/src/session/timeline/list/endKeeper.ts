import { END_THRESHOLD, type RowVirtualizer } from './useRowVirtualizer.ts';

// Whether the list follows its end:
//
//   following ──the user scrolls up, jumps or opens a part──→ resting
//       ↑─────────────the end comes within 80 px─────────────┘
//
// While it rests, nothing that arrives moves what the user reads.

export type RowAlign = 'start' | 'center' | 'end' | 'auto';

/** A window that changes its size keeps the end in view from a little farther away. */
const RESIZE_THRESHOLD = 120;

export interface EndKeeper {
  toEnd: () => void;
  jumpTo: (index: number, align: RowAlign) => void;
  /** Rows came or went. */
  onNewRows: (keys: readonly string[]) => void;
  /** A row has another height. */
  onRowResized: () => void;
  /** The user begins or has ended to open or close a part of the transcript. */
  onToggling: (isToggling: boolean) => void;
  onScroll: () => void;
  onResized: () => void;
}

export function createEndKeeper(
  virtualizer: Pick<
    RowVirtualizer,
    | 'range'
    | 'getOffsetForIndex'
    | 'scrollToIndex'
    | 'scrollToEnd'
    | 'elementsCache'
    | 'itemSizeCache'
    | 'indexFromElement'
    | 'resizeItem'
  >,
  element: Pick<HTMLElement, 'scrollTop' | 'scrollHeight' | 'clientHeight' | 'offsetTop'>,
): EndKeeper {
  let isFollowing = true;
  /** The very end is in view, and stays there. Else the list keeps its distance. */
  let isAtEnd = true;
  /** The user opens a part, or writes in one. To bring it into view isn't the way to the end. */
  let isInPart = false;
  /** The way to a row on which the list is. A later one takes its place. */
  let jump: { key: string | undefined; align: RowAlign } | undefined;
  let isCheckQueued = false;
  let keys: readonly string[] = [];
  /** Of the first row in view. */
  let topKey: string | undefined;
  let lastTop = element.scrollTop;
  let lastHeight = element.clientHeight;
  /** Where the list begins in its page. */
  let lastPlace = element.offsetTop;

  const maxTop = () => element.scrollHeight - element.clientHeight;
  const distance = () => maxTop() - element.scrollTop;
  const isNearEnd = () => distance() <= END_THRESHOLD;

  function toEnd(): void {
    isFollowing = true;
    isAtEnd = true;
    jump = undefined;
    virtualizer.scrollToEnd();
  }

  /** The virtualizer doesn't while the view scrolls. The end would be a guess for one frame. */
  function measureNewRows(): void {
    for (const [key, row] of virtualizer.elementsCache) {
      if (virtualizer.itemSizeCache.has(key) || !row.isConnected) continue;
      virtualizer.resizeItem(virtualizer.indexFromElement(row), row.offsetHeight);
    }
  }

  function jumpTo(index: number, align: RowAlign): void {
    // A row on the last screen is in view already.
    const [top = -Infinity] = virtualizer.getOffsetForIndex(index, align) ?? [];
    isFollowing &&= maxTop() - top <= END_THRESHOLD;

    const ownJump = { key: keys[index], align };
    jump = ownJump;
    virtualizer.scrollToIndex(index, {
      align,
      onSettled() {
        if (jump !== ownJump) return;
        jump = undefined;
        isFollowing = isNearEnd();
      },
    });
  }

  return {
    toEnd,
    jumpTo,

    onNewRows(newKeys) {
      const keysBefore = keys;
      keys = newKeys;
      const target = jump?.key === undefined ? -1 : keys.indexOf(jump.key);
      if (isFollowing) {
        measureNewRows();
        toEnd();
      } else if (jump && target !== -1) {
        // Older rows that arrive on the way would leave the list at one of them.
        if (keysBefore[target] !== jump.key) jumpTo(target, jump.align);
      } else if (topKey !== undefined && !keys.includes(topKey)) {
        const heir = rowBefore(topKey, keysBefore, keys);
        if (heir !== -1) jumpTo(heir, 'start');
      }
    },

    onRowResized() {
      if (!isFollowing || isCheckQueued) return;
      isCheckQueued = true;
      queueMicrotask(() => {
        isCheckQueued = false;
        if (isFollowing && !jump && distance() > (isAtEnd ? 1 : END_THRESHOLD)) toEnd();
      });
    },

    onToggling(isToggling) {
      // What was pressed stays where it is. Following the end, it could leave the view, and with it
      // what it opens.
      isInPart = isToggling;
      if (isToggling) isFollowing = false;
      else isFollowing ||= !jump && isNearEnd();
    },

    onScroll() {
      const { scrollTop } = element;
      topKey = keys[virtualizer.range?.startIndex ?? -1];
      // Rows that grow take the end away as well, but don't move the view up.
      const isMovingUp = scrollTop < lastTop;
      lastTop = scrollTop;
      const gap = distance();
      if (gap <= END_THRESHOLD) isFollowing ||= !jump && !(isInPart && isMovingUp);
      else if (isMovingUp) isFollowing = false;
      if (gap <= 1 || isMovingUp) isAtEnd = gap <= 1;
    },

    onResized() {
      const { scrollTop, clientHeight, offsetTop } = element;
      const wasNear = element.scrollHeight - scrollTop - lastHeight < RESIZE_THRESHOLD;
      lastHeight = clientHeight;
      if (clientHeight === 0) return;
      const moved = offsetTop - lastPlace;
      lastPlace = offsetTop;
      if (isFollowing || (wasNear && !isInPart)) {
        if (distance() > 1) toEnd();
      } else if (moved !== 0) {
        // Something came or went above the list. The lines stay where they are on the screen.
        element.scrollTop = scrollTop + moved;
      }
    },
  };
}

/** Where the row stands that came before one that is gone: for folded steps, the head of their run. */
function rowBefore(key: string, keysBefore: readonly string[], keys: readonly string[]): number {
  const left = new Set(keys);
  const end = keysBefore.indexOf(key);
  const heir = keysBefore.findLast((other, index) => index < end && left.has(other));
  return heir === undefined ? -1 : keys.indexOf(heir);
}
