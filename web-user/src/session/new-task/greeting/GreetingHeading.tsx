import type { Language } from '@qd/core/text.ts';
import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { useLang } from '#kit/text/useT.ts';
import { isWideLayout } from '#kit/ui/index.ts';
import type { GreetingSelection } from './greetingMemory.ts';
import { greetingText, type GreetingId } from './greetings.ts';

const MAX_WIDTH = 420;

/** The greeting on one line, or on two in a narrow window. A shorter one stands in where it must. */
export function GreetingHeading({ selection: { id } }: { selection: GreetingSelection }) {
  const lang = useLang();
  const heading = useRef<HTMLHeadingElement>(null);
  const isShort = useNeedsShort(heading, id, lang);
  return (
    <h1 ref={heading} data-greeting-id={id}>
      {greetingText(id, lang, isShort)}
    </h1>
  );
}

function useNeedsShort(
  headingRef: RefObject<HTMLHeadingElement | null>,
  id: GreetingId,
  lang: Language,
): boolean {
  const [isShort, setIsShort] = useState(false);

  useLayoutEffect(() => {
    const heading = headingRef.current;
    const parent = heading?.parentElement;
    if (!heading || !parent) return undefined;
    const text = greetingText(id, lang);
    const measure = () => setIsShort((was) => isTooLarge(heading, text) ?? was);

    measure();
    // The heading itself changes its size when its font arrives.
    const observer = new ResizeObserver(measure);
    observer.observe(parent);
    observer.observe(heading);
    return () => observer.disconnect();
  }, [headingRef, id, lang]);
  return isShort;
}

/**
 * Whether the text needs more room than there is. It is laid out on a copy, so that what the heading
 * shows now doesn't matter: else a short text would make room for the long one, over and over.
 */
function isTooLarge(heading: HTMLElement, text: string): boolean | undefined {
  const parent = heading.parentElement!;
  const { paddingLeft, paddingRight } = getComputedStyle(parent);
  const width =
    parent.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  if (width <= 0) return undefined;

  const isNarrow = !isWideLayout();
  const copy = heading.cloneNode() as HTMLElement;
  copy.textContent = text;
  copy.ariaHidden = 'true';
  Object.assign(copy.style, {
    position: 'absolute',
    visibility: 'hidden',
    width: isNarrow ? `${width}px` : 'max-content',
  });
  heading.after(copy);
  const lineHeight = Number.parseFloat(getComputedStyle(copy).lineHeight);
  const isTooLong = isNarrow
    ? copy.offsetHeight > lineHeight * 2 + 1
    : copy.getBoundingClientRect().width > Math.min(width, MAX_WIDTH);
  copy.remove();
  return isTooLong;
}
