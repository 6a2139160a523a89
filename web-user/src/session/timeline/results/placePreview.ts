const GAP = 6;
const MARGIN = 12;

export interface PreviewPlace {
  side: 'top' | 'bottom';
  left: number;
  /** From the top of the window; above its anchor the preview grows upwards from `bottom`. */
  top?: number;
  bottom?: number;
}

/** Where a preview goes beside its anchor: below where there is room, else above. */
export function placePreview(
  anchor: Pick<DOMRect, 'left' | 'top' | 'bottom'>,
  size: { width: number; height: number },
  viewport: { width: number; height: number },
): PreviewPlace {
  const left = Math.max(MARGIN, Math.min(anchor.left, viewport.width - size.width - MARGIN));
  const top = anchor.bottom + GAP;
  if (top + size.height <= viewport.height - MARGIN) return { side: 'bottom', left, top };
  return { side: 'top', left, bottom: viewport.height - anchor.top + GAP };
}
