import { useRef } from 'react';
import { scriptLang } from '#kit/text/scriptLang.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Chevron, classNames } from '#kit/ui/index.ts';
import { createPageMemory, useRemembered } from '#app/pageMemory.ts';
import { userRowTexts as texts } from '../userRowTexts.ts';
import { CLAMP_LINES } from './clampMeasurer.ts';
import { useClampOverflow } from './useClampOverflow.ts';
import './user.css';

export interface UserTextProps {
  text: string;
  /** Unlike that of any other text in the page. */
  id: string;
}

/** A longer text is cut before it is drawn, since even its layout would take too long. */
const HUGE_LENGTH = 10_240;
/** Between the top of the view and a text that has just been closed. */
const TOP_GAP = 12;

const expanded = createPageMemory<boolean>(Infinity);

/** The user's words. Only the beginning of a long text shows until the user wants all of it. */
export function UserText({ text, id }: UserTextProps) {
  const t = useT();
  const bubble = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const isExpanded = useRemembered(expanded, id) === true;
  const isMeasuredLong = useClampOverflow(content, text);

  const isHuge = text.length > HUGE_LENGTH;
  const isLong = isHuge || (isMeasuredLong ?? text.split('\n').length > CLAMP_LINES);
  const isClamped = isLong && !isExpanded;

  function toggle(): void {
    expanded.set(id, !isExpanded);
    if (isExpanded) requestAnimationFrame(() => scrollBackTo(bubble.current));
  }

  return (
    <div className="tl-user-b" ref={bubble} data-huge={isHuge ? '' : undefined}>
      <div
        className={classNames('tl-me-tx', isClamped && 'is-clamp')}
        lang={scriptLang(text)}
        ref={content}
      >
        <AnyText>{isClamped && isHuge ? text.slice(0, HUGE_LENGTH) : text}</AnyText>
      </div>
      {isClamped && (
        <span className="tl-me-ell" aria-hidden>
          …
        </span>
      )}
      {isLong && (
        <button type="button" className="tl-me-more" aria-expanded={isExpanded} onClick={toggle}>
          {t(isExpanded ? texts.showLess : texts.showMore)}
          <Chevron size={14} open={isExpanded} />
        </button>
      )}
    </div>
  );
}

/** After a text above the view has closed, its reader would find something else in front of them. */
function scrollBackTo(element: HTMLElement | null): void {
  const scroller = scrollerOf(element);
  if (!element || !scroller) return;
  const above = element.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
  if (above < 0) scroller.scrollBy(0, above - TOP_GAP);
}

function scrollerOf(element: HTMLElement | null): HTMLElement | null {
  let ancestor = element?.parentElement ?? null;
  while (ancestor) {
    const { overflowY } = getComputedStyle(ancestor);
    const scrolls = overflowY === 'auto' || overflowY === 'scroll';
    if (scrolls && ancestor.scrollHeight > ancestor.clientHeight) return ancestor;
    ancestor = ancestor.parentElement;
  }
  return null;
}
