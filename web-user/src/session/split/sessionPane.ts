/** What the split view tells a session's page. Without it the page has the window to itself. */
export interface SessionPane {
  /** The pane in use. The others only show their session. */
  active: boolean;
  onClose: () => void;
  /** The session no longer exists. */
  onGone: () => void;
}
