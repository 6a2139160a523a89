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
  return (
    <div
      className={classNames('md-html', hasLongWord(html) && 'long-word')}
      dangerouslySetInnerHTML={{ __html: html }}
      {...linkEvents(env, ({ target }) => (target instanceof Element ? target.closest('a') : null))}
    />
  );
}
