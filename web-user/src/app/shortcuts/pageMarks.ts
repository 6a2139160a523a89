/**
 * Attributes by which keys find what they are for. Screens set them with `pageMark`, and whoever
 * listens to the keyboard looks for them.
 */
export const PAGE_MARKS = {
  /** A session's page, alone or in a split view. */
  pane: 'data-session-pane',
  /** The pane in which the user works. */
  activePane: 'data-pane-active',
  timeline: 'data-timeline',
  /** The requests above a composer. Holds the session's id. */
  requestDock: 'data-cu-dock',
  /** On the dock while it has a question or a permission. */
  dockAsks: 'data-ask-pending',
  /** The main button of a request in the dock. */
  requestSubmit: 'data-cu-submit',
  /** Asks for access to a sensitive place on this computer, and has keys of its own. */
  localAccess: 'data-lrt-sens',
  pendingRequest: 'data-apv-pending',
  settledRequest: 'data-apv-settled',
  /** A line that leads to a request in the dock. */
  requestNote: 'data-apv-note',
  /** Whatever lies over the page and takes its keys, and is no menu, list or dialog. */
  popover: 'data-qd-pop',
} as const;

export type PageMark = keyof typeof PAGE_MARKS;

/** Marks an element, unless `isOn` says no. */
export function pageMark(name: PageMark, value = '', isOn = true): Record<string, string> {
  return isOn ? { [PAGE_MARKS[name]]: value } : {};
}
