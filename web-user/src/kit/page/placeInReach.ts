/** Where something can be heard, selected and pressed: an open dialog keeps all else from the user. */
export function placeInReach(): Element {
  return [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body;
}
