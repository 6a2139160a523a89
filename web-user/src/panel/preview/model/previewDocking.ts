// How the preview shares the page's width with the chat. All widths are in pixels.

/** The chat beside a preview never gets narrower. */
export const PREVIEW_CHAT_MIN_WIDTH = 460;
export const PREVIEW_PANEL_DEFAULT_WIDTH = 560;
export const PREVIEW_PANEL_MIN_WIDTH = 300;

export interface PreviewDockLayout {
  canDock: boolean;
  panel: number;
  chat: number;
  /** The widest that the panel may get. */
  max: number;
}

/** `reserved`: what a sidebar or the like takes from the page. */
export function previewDockLayout(wanted: number, page: number, reserved = 0): PreviewDockLayout {
  const pageWidth = widthOrZero(page);
  const free = pageWidth - widthOrZero(reserved);
  const max = free - PREVIEW_CHAT_MIN_WIDTH;
  if (max < PREVIEW_PANEL_MIN_WIDTH) return { canDock: false, panel: 0, chat: pageWidth, max: 0 };

  const isWidth = Number.isFinite(wanted) && wanted > 0;
  const width = isWidth ? Math.round(wanted) : PREVIEW_PANEL_DEFAULT_WIDTH;
  const panel = Math.min(Math.max(width, PREVIEW_PANEL_MIN_WIDTH), max);
  return { canDock: true, panel, chat: free - panel, max };
}

/** A stored width, or the usual one in place of a value that is none. */
export function validPreviewPanelWidth(width: unknown): number {
  const isValid =
    typeof width === 'number' && Number.isFinite(width) && width >= PREVIEW_PANEL_MIN_WIDTH;
  return isValid ? width : PREVIEW_PANEL_DEFAULT_WIDTH;
}

/** Where a drag of the panel's left edge is measured from. */
export interface PreviewDragAnchor {
  width: number;
  x: number;
}

/** At a limit the anchor moves along, so that the edge turns back together with the pointer. */
export function dragPreviewPanelWidth(
  anchor: PreviewDragAnchor,
  x: number,
  page: number,
): { width: number; anchor: PreviewDragAnchor } {
  const rawWidth = anchor.width + anchor.x - x;
  const { canDock, panel } = previewDockLayout(Math.max(PREVIEW_PANEL_MIN_WIDTH, rawWidth), page);
  if (!canDock) return { width: anchor.width, anchor };
  return { width: panel, anchor: panel === Math.round(rawWidth) ? anchor : { width: panel, x } };
}

export interface AutoOpenFacts {
  /** The page is visible, and no mirror of a session that another window shows. */
  viewing: boolean;
  /** The session stands in a pane of the split view. */
  split: boolean;
  /** Another side panel is open. */
  otherPanel: boolean;
  closedByUser: boolean;
  pageWidth: number;
  panelWidth: number;
  /** The address has opened by itself in this turn already. */
  alreadyAuto: boolean;
}

/** Whether a server that has just started may open the preview by itself. */
export function shouldAutoOpenPreview(facts: AutoOpenFacts): boolean {
  const isBusy = facts.split || facts.otherPanel || facts.closedByUser || facts.alreadyAuto;
  const hasRoom = facts.pageWidth - facts.panelWidth >= PREVIEW_CHAT_MIN_WIDTH;
  return facts.viewing && !isBusy && hasRoom;
}

function widthOrZero(width: number): number {
  return Number.isFinite(width) ? Math.max(0, width) : 0;
}
