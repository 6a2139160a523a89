import type { Navigator } from 'react-router';
import { isWideLayout, openLayers } from '#kit/ui/index.ts';

/** What the router notes in an entry of the browser's history, and of what page it is the cover. */
interface Entry {
  key?: string;
  /** Counts the entries before it. Unknown where the user came by an address. */
  idx?: number;
  cover?: Pick<Entry, 'idx'>;
}

/** What is closed often makes way for the next: a menu for its dialog. */
const SETTLE_MS = 50;
/** The browser takes a step much sooner. */
const LOST_STEP_MS = 1000;

export interface CoveredHistory {
  push: Navigator['push'];
  replace: Navigator['replace'];
  /** The router is told of another page, though its entry took the place of the cover. */
  isNewPage: () => boolean;
  /** The page at the address is in view. */
  arrive: () => void;
  /** Returns the undo. */
  attach: () => () => void;
}

/**
 * On a phone, Back closes what covers the page before it leaves the page. While anything does, one more
 * entry with the page's own address stands behind the page:
 *
 *   page before ── page ── cover
 *
 * Back leads from the cover to the page, which closes what opened last. If more is open, the way leads
 * forward again. The cover goes with the last of it, or makes way for the next page: no entry stays behind
 * that leads nowhere.
 */
export function backThroughCovers(router: Navigator): CoveredHistory {
  /** While the user is there: the cover as it was last. Its page may have tidied up its address. */
  let cover = coverHere();
  /** After a step back from it, it can still be reached. */
  let isAhead = false;
  let isNewPage = false;
  /** The next page still loads. What is open lies over the last one, and goes with it. */
  let isLeaving = false;
  /** What waits for a step that the browser hasn't taken yet. */
  let waiting: (() => void)[] | undefined;
  let settling: ReturnType<typeof setTimeout> | undefined;
  let losing: ReturnType<typeof setTimeout> | undefined;

  function settle(): void {
    clearTimeout(settling);
    settling = setTimeout(() => {
      const isWanted = openLayers.isAny() && !isWideLayout();
      if (waiting || isLeaving || isWanted === (cover !== undefined)) return;
      if (!isWanted) step(-1);
      else if (isAhead) step(1);
      else putCover();
    }, SETTLE_MS);
  }

  function putCover(): void {
    const { idx = 0 } = entry();
    window.history.pushState({ ...entry(), idx: idx + 1, cover: { idx: entry().idx } }, '');
    cover = coverHere();
  }

  function step(delta: 1 | -1): void {
    waiting = [];
    losing = setTimeout(endStep, LOST_STEP_MS);
    window.history.go(delta);
  }

  function endStep(): void {
    clearTimeout(losing);
    const runs = waiting ?? [];
    waiting = undefined;
    for (const run of runs) run();
    settle();
  }

  /** Before the router, which knows nothing of covers. */
  function onStep(event: PopStateEvent): void {
    const from = cover;
    cover = coverHere();
    isAhead = from !== undefined && !cover && entry().idx === from.page.idx;
    if (isAhead && from) {
      if (entry().key !== from.page.key) window.history.replaceState(from.page, '', from.url);
      if (!waiting) openLayers.closeLast();
    }
    if (isAhead || cover) event.stopImmediatePropagation();
    endStep();
  }

  function afterStep(run: () => void): void {
    if (waiting) waiting.push(run);
    else run();
  }

  return {
    push: (to, state) =>
      afterStep(() => {
        isAhead = false;
        isLeaving = true;
        if (!cover) return router.push(to, state);
        cover = undefined;
        isNewPage = true;
        router.replace(to, state);
        isNewPage = false;
      }),
    replace: (to, state) =>
      afterStep(() => {
        router.replace(to, state);
        if (!cover) return;
        window.history.replaceState({ ...entry(), cover: { idx: cover.page.idx } }, '');
        cover = coverHere();
      }),
    isNewPage: () => isNewPage,
    arrive() {
      isLeaving = false;
      settle();
    },
    attach() {
      window.addEventListener('popstate', onStep, { capture: true });
      const undo = openLayers.subscribe(settle);
      // After a reload nothing is open.
      settle();
      return () => {
        clearTimeout(settling);
        undo();
        window.removeEventListener('popstate', onStep, { capture: true });
      };
    },
  };
}

function entry(): Entry {
  return (window.history.state ?? {}) as Entry;
}

/** With the entry that its page is to have. */
function coverHere(): { page: Entry; url: string } | undefined {
  const { cover, ...state } = entry();
  return cover && { page: { ...state, idx: cover.idx }, url: window.location.href };
}
