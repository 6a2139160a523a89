/** The chat beside a preview that opens by itself never gets narrower, in pixels. */
const PREVIEW_CHAT_MIN_WIDTH = 460;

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
