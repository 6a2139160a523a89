import './sideCard.css';

/** Between the card and what stands around it, in pixels. */
const MARGIN = 8;
const ABOVE_ROW = 6;
/** Where the sidebar usually ends. */
const USUAL_RIGHT = 256;

/** Puts a card (`sb-card`) beside the sidebar, next to the row that it tells about. */
export function placeSideCard(card: HTMLElement, row: HTMLElement): void {
  const sidebar = row.closest('.qd-side, .nr-side');
  const right = sidebar?.getBoundingClientRect().right ?? USUAL_RIGHT;
  card.style.maxWidth = `calc(100vw - ${right + 2 * MARGIN}px)`;
  const lowest = window.innerHeight - card.offsetHeight - MARGIN;
  const top = Math.min(row.getBoundingClientRect().top - ABOVE_ROW, lowest);
  card.style.left = `${right + MARGIN}px`;
  card.style.top = `${Math.max(MARGIN, top)}px`;
}
