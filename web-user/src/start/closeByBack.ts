import type { Navigator } from 'react-router';
import { randomUuid } from '#app/platform/auth/deviceId.ts';
import { leaveEdits, unsavedEdits } from '#app/typed/index.ts';
import { isWideLayout, openLayers } from '#kit/ui/index.ts';

/** What the browser's history notes of an entry. One whose address was typed has nothing yet. */
interface Entry {
  /** The router knows the visit of a page by it. */
  key?: string;
  /** Counts the entries before it. */
  idx?: number;
  isSecond?: boolean;
}

/**
 * The browser takes a step sooner, and drops it when the user presses Back once more meanwhile. A step that
 * is only late is taken, too, and a second one beside it would leave the page.
 */
const STEP_MS = 1_000;
const MAX_STEPS = 10;

export interface ClosedByBack extends Pick<Navigator, 'push' | 'replace'> {
  /** Returns the undo. Call it before the router listens: who comes first hears of a step first. */
  attach: () => () => void;
}

/**
 * Back closes what covers the page, as Escape does, before it leaves the page. When the app hears of Back, the
 * browser has gone to the entry before: it is led up again, and the router learns of neither step. The first page
 * has nothing of the app below it, so on a phone it gets a second entry for as long as it is covered. Unsaved
 * changes are asked about in the same way.
 */
export function closeByBack(
  router: Navigator,
  platform: Parameters<typeof leaveEdits>[0],
): ClosedByBack {
  /** The numbers of the page's entry, and of the one at which the browser is. */
  let place = entry().idx ?? 0;
  let at = place;
  /** While the browser is led to the page's entry: what goes on from there. A question sooner would hold it up. */
  let waiting: (() => void)[] | undefined;
  let stepping: ReturnType<typeof setTimeout> | undefined;

  function leadTo(next: number, ...runs: (() => void)[]): void {
    place = next;
    waiting = runs;
    step(MAX_STEPS);
  }

  function step(stepsLeft: number): void {
    if (at === place || stepsLeft === 0) return arrive();
    window.history.go(place - at);
    stepping = setTimeout(step, STEP_MS, stepsLeft - 1);
  }

  function arrive(): void {
    clearTimeout(stepping);
    const runs = waiting ?? [];
    waiting = undefined;
    for (const run of runs) run();
    settle();
  }

  /** Sees to the second entry of the first page. */
  function settle(): void {
    if (waiting) return;
    const { isSecond, ...first } = entry();
    if (isSecond && !isCovered()) {
      leadTo(0);
    } else if (first.idx === 0 && isCovered() && !isWideLayout()) {
      window.history.pushState({ ...first, idx: 1, isSecond: true }, '');
      place = at = 1;
    }
  }

  function onStep(event: PopStateEvent): void {
    const { idx } = entry();
    at = idx ?? place + 1;
    if (idx === undefined) {
      window.history.replaceState({ key: randomUuid(), idx: at }, '');
    } else if (waiting) {
      event.stopImmediatePropagation();
      if (at === place) arrive();
      return;
    } else if (at === place - 1 && isCovered()) {
      event.stopImmediatePropagation();
      leadTo(place, () => openLayers.closeLast());
      return;
    }
    if (!waiting && unsavedEdits(platform.storage).length > 0) {
      event.stopImmediatePropagation();
      const steps = at - place;
      leadTo(place, () => void leaveEdits(platform, () => window.history.go(steps)));
      return;
    }
    place = at;
    arrive();
  }

  function whenThere(run: () => void): void {
    const go = () => {
      run();
      place = at = entry().idx ?? 0;
    };
    if (waiting) waiting.push(go);
    else go();
  }

  return {
    push: (to, state) => whenThere(() => router.push(to, state)),
    replace: (to, state) => whenThere(() => router.replace(to, state)),
    attach() {
      window.addEventListener('popstate', onStep, { capture: true });
      const undo = openLayers.subscribe(settle);
      // After a reload nothing is open.
      settle();
      return () => {
        clearTimeout(stepping);
        undo();
        window.removeEventListener('popstate', onStep, { capture: true });
      };
    },
  };
}

/** On a wide page Back is meant for the page, unless the user is in a dialog or a menu. */
const WHERE_USERS_ARE = ':modal, [aria-modal=true], [popover]:focus-within';

function isCovered(): boolean {
  return openLayers.isAny() && (!isWideLayout() || !!document.querySelector(WHERE_USERS_ARE));
}

function entry(): Entry {
  return (window.history.state ?? {}) as Entry;
}
