/** Left free around a match: the find bar lies over the top of the view, a button over its end. */
const MARGIN = 60;

/** Scrolls to a match that is out of view although its row isn't: code may be longer than the window. */
export function scrollToMatch(container: HTMLElement, match: Range): void {
  const view = container.getBoundingClientRect();
  const { top, bottom, left, right, height } = match.getBoundingClientRect();
  if (height === 0) return;
  const fitsDown = top >= view.top + MARGIN && bottom <= view.bottom - MARGIN;
  const fitsAcross = left >= view.left && right <= view.right;
  container.scrollBy(
    fitsAcross ? 0 : (left + right - view.left - view.right) / 2,
    fitsDown ? 0 : (top + bottom - view.top - view.bottom) / 2,
  );
}

/** Whether a match would lie below the find bar, which usually stands at the right. */
export function isBelowBar(bar: HTMLElement, match: Range): boolean {
  const { top, bottom, width } = bar.getBoundingClientRect();
  const right = bar.parentElement?.getBoundingClientRect().right ?? 0;
  const place = match.getBoundingClientRect();
  return place.bottom > top && place.top < bottom && place.right > right - width;
}
