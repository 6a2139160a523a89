import type { ClampMeasurer } from '../rows/rowContexts.ts';

/** How many lines of a user's text show before it is cut. */
export const CLAMP_LINES = 24;

/** Texts this near to the view are measured, in pixels. */
const MARGIN = 200;
/** Widths that differ by less break a text into about the same lines. */
const WIDTH_STEP = 32;

interface Watched {
  text: string;
  set: (tooLong: boolean) => void;
}

interface Answers {
  last: boolean;
  byWidth: Map<number, boolean>;
}

/**
 * Finds out which texts have more than so many lines. All texts that are due are measured together in
 * the next frame, so that the page is laid out once for all of them.
 */
export function createClampMeasurer(lines: number): ClampMeasurer {
  const answers = new Map<string, Answers>();
  const watched = new Map<Element, Watched>();
  /** The elements to measure, with their width where it is known. */
  const due = new Map<Element, number | undefined>();
  let frame: number | undefined;
  let lineHeight = 0;

  const sizes = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize, contentRect } of entries) {
      schedule(target, borderBoxSize[0]?.inlineSize ?? contentRect.width);
    }
  });
  const views = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting, boundingClientRect } of entries) {
        if (isIntersecting) {
          sizes.observe(target);
          due.set(target, boundingClientRect.width);
        } else {
          sizes.unobserve(target);
        }
      }
      // The page has just been laid out.
      measureAll();
    },
    // The second is for the list around the texts, which scrolls by itself.
    { rootMargin: `${MARGIN}px 0px`, scrollMargin: `${MARGIN}px 0px` },
  );

  function schedule(element: Element, width: number | undefined): void {
    due.set(element, width ?? due.get(element));
    frame ??= requestAnimationFrame(measureAll);
  }

  function measureAll(): void {
    frame = undefined;
    const measured: [Watched, tooLong: boolean][] = [];
    for (const [element, width = element.clientWidth] of due) {
      const watch = watched.get(element);
      if (!watch || !element.isConnected) continue;
      const tooLong = measure(element, Math.round(width / WIDTH_STEP), watch.text);
      if (tooLong !== undefined) measured.push([watch, tooLong]);
    }
    due.clear();
    // Each of these changes the page.
    for (const [{ set }, tooLong] of measured) set(tooLong);
  }

  function measure(element: Element, widthStep: number, text: string): boolean | undefined {
    const known = answers.get(text);
    const tooLong = known?.byWidth.get(widthStep) ?? hasMoreLines(element);
    if (tooLong === undefined) return undefined;

    const byWidth = known?.byWidth ?? new Map<number, boolean>();
    answers.set(text, { last: tooLong, byWidth: byWidth.set(widthStep, tooLong) });
    return tooLong;
  }

  /** Nothing for a text that is hidden. */
  function hasMoreLines(element: Element): boolean | undefined {
    lineHeight ||= Number.parseFloat(getComputedStyle(element).lineHeight) || 0;
    const { scrollHeight } = element;
    if (lineHeight === 0 || scrollHeight === 0) return undefined;
    return scrollHeight > lineHeight * lines + 1;
  }

  return {
    watch(element, text, set) {
      watched.set(element, { text, set });
      views.observe(element);
      return () => {
        watched.delete(element);
        due.delete(element);
        views.unobserve(element);
        sizes.unobserve(element);
      };
    },
    cached: (text) => answers.get(text)?.last,
  };
}
