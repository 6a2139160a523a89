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
      className="md-html"
      dangerouslySetInnerHTML={{ __html: html }}
      {...linkEvents(env, ({ target }) => (target instanceof Element ? target.closest('a') : null))}
    />
  );
}
