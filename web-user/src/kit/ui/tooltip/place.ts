const MARGIN = 8;
const GAP = 8;
const GAP_BESIDE = 10;

/** Below, above, right or left of the element. */
export type TipSide = 'd' | 'u' | 'r' | 'l';

interface Size {
  width: number;
  height: number;
}

/** Where a tip goes beside its element: on the wished side if it fits there, in the window always. */
export function placeTip(
  element: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>,
  tip: Size,
  viewport: Size,
  wished: TipSide,
): { side: TipSide; left: number; top: number } {
  const below = element.bottom + GAP;
  const above = element.top - GAP - tip.height;
  const right = element.right + GAP_BESIDE;
  const left = element.left - GAP_BESIDE - tip.width;
  const fitsBelow = below + tip.height <= viewport.height - MARGIN;
  const fitsRight = right + tip.width <= viewport.width - MARGIN;

  let side = wished;
  if (wished === 'd' && !fitsBelow && above >= MARGIN) side = 'u';
  if (wished === 'u' && above < MARGIN && fitsBelow) side = 'd';
  if (wished === 'r' && !fitsRight && left >= MARGIN) side = 'l';

  const isBeside = side === 'r' || side === 'l';
  const x = isBeside
    ? side === 'r'
      ? right
      : left
    : (element.left + element.right - tip.width) / 2;
  const y = isBeside
    ? (element.top + element.bottom - tip.height) / 2
    : side === 'd'
      ? below
      : above;
  return {
    side,
    left: clamp(x, viewport.width - tip.width - MARGIN),
    top: clamp(y, viewport.height - tip.height - MARGIN),
  };
}

function clamp(position: number, max: number): number {
  return Math.round(Math.max(MARGIN, Math.min(position, max)));
}
