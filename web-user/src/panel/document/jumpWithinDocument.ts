import type { MouseEvent } from 'react';

/**
 * Follows a link to a footnote or heading of the same document. The page's own address is left
 * alone, since its fragment names the screen.
 */
export function jumpWithinDocument(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault();
  const link = event.currentTarget;
  const target = findTarget(link.closest('.md-doc'), link.getAttribute('href') ?? '');
  if (!target) return;
  // The keyboard goes on from there.
  target.tabIndex = -1;
  target.focus({ preventScroll: true });
  target.scrollIntoView();
}

function findTarget(root: Element | null, fragment: string): HTMLElement | undefined {
  const targets = Array.from(
    root?.querySelectorAll<HTMLElement>('[id], h1, h2, h3, h4, h5, h6') ?? [],
  );
  return targets.find(
    ({ id, textContent }) =>
      fragment === `#${id}` ||
      fragment.toLowerCase() === `#${encodeURIComponent(headingSlug(textContent))}`.toLowerCase(),
  );
}

/** The name by which documents link to a heading: "What’s new?" is `whats-new`. */
function headingSlug(heading: string): string {
  return heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\- ]/gu, '')
    .replaceAll(' ', '-');
}
