// Menus, lists and tips stand above everything else, dialogs included. Where the browser has no top
// layer, an element stays where its style sheet puts it.

export function showInTopLayer(element: HTMLElement): void {
  if (typeof element.showPopover !== 'function') return;
  element.popover = 'manual';
  // Shown anew, it stands above what opened in the meantime.
  leaveTopLayer(element);
  element.showPopover();
}

export function leaveTopLayer(element: HTMLElement): void {
  if (element.popover && element.matches(':popover-open')) element.hidePopover();
}
