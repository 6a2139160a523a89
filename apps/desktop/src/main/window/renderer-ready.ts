import type { Page } from '@qd/shell/page.ts';

/** Tells whether the page's document is there, from its load's end until it goes to another one. */
export function trackRendererReady(page: Page, set: (isReady: boolean) => void): void {
  page.on('navigate-start', ({ isMainFrame, sameDocument }) => {
    if (isMainFrame && !sameDocument) set(false);
  });
  page.on('load-finished', () => set(true));
}
