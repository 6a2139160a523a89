export interface PickerSpace {
  anchor: Pick<DOMRect, 'left' | 'right' | 'bottom'>;
  size: { width: number; height: number };
  viewport: { width: number; height: number };
  /** On one line with the right edge of the anchor. */
  right?: boolean;
}

const MARGIN = 10;
const GAP = 6;

/** Below the anchor, or as near to it as the window allows. */
export function placeLanguagePicker({ anchor, size, viewport, right }: PickerSpace) {
  const left = right ? anchor.right - size.width : anchor.left;
  return {
    left: within(left, viewport.width - size.width),
    top: within(anchor.bottom + GAP, viewport.height - size.height),
  };
}

function within(position: number, room: number): number {
  return Math.max(MARGIN, Math.min(position, room - MARGIN));
}
