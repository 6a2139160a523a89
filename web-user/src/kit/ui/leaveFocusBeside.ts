import { isFocusLost } from './isFocusLost.ts';

const STOPS = ':is(button, input, select, textarea):enabled, a[href]';

/** Call it when an element with the focus is about to go: what stands beside it gets the focus. */
export function leaveFocusBeside(element: Element): void {
  let stops: HTMLElement[] = [];
  for (let group = element.parentElement; group && !stops.length; group = group.parentElement) {
    stops = [...group.querySelectorAll<HTMLElement>(STOPS)].filter((one) => !element.contains(one));
  }
  const isAfter = (stop: HTMLElement) =>
    (element.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const next = stops.find(isAfter) ?? stops.at(-1);
  // Whoever has a better place for the focus comes first.
  setTimeout(() => {
    if (next?.isConnected && isFocusLost()) next.focus({ preventScroll: true });
  }, 0);
}
