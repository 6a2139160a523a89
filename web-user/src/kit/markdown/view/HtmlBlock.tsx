/*
 * Writes a string of HTML into a div by hand; React is given no children for it and so leaves that
 * content alone. The links inside have no handlers of their own: where the app takes clicks, they
 * bubble to the div, which looks for the link around the target.
 */
import { useLayoutEffect, useRef } from 'react';
import { hasLongWord } from '../../text/longWord.ts';
import { classNames } from '../../ui/index.ts';
import type { MarkdownEnv } from '../env.ts';
import { linkEvents } from './linkEvents.ts';

export interface HtmlBlockProps {
  /** Sanitised. */
  html: string;
  env: MarkdownEnv;
}

export function HtmlBlock({ html, env }: HtmlBlockProps) {
  const block = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (block.current) replaceContent(block.current, html);
  }, [html]);

  return (
    <div
      ref={block}
      className={classNames('md-html', hasLongWord(html) && 'long-word')}
      {...linkEvents(env, ({ target }) => (target instanceof Element ? target.closest('a') : null))}
    />
  );
}

/** What the user has opened stays open while the answer grows. */
function replaceContent(block: HTMLElement, html: string): void {
  const before = Array.from(block.querySelectorAll('details'), ({ open }) => open);
  block.innerHTML = html;
  for (const [index, details] of block.querySelectorAll('details').entries()) {
    // Matched by position: with one open before and two now, the first stays open and the second
    // keeps what its HTML says.
    details.open = before[index] ?? details.open;
  }
}
