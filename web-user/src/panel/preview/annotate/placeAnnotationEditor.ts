import type { PreviewRect } from '../model/index.ts';

const WIDTH = 300;
const HEIGHT = 176;
const GAP = 8;

/** Puts the editor below its element, above where there is no room, and always inside the box. */
export function placeAnnotationEditor(
  { x, y, h }: PreviewRect,
  box: { w: number; h: number },
  size = { w: WIDTH, h: HEIGHT },
): { left: number; top: number } {
  const width = Math.min(size.w, box.w - 2 * GAP);
  const left = Math.max(Math.min(x, box.w - width - GAP), GAP);
  const below = y + h + GAP;
  const above = y - size.h - GAP;
  const lowest = box.h - size.h - GAP;
  if (below <= lowest) return { left, top: below };
  return { left, top: above >= GAP ? above : Math.max(Math.min(below, lowest), GAP) };
}
