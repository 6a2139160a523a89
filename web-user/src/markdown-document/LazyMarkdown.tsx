import { lazy, Suspense } from 'react';
import '../markdown/markdown.css';
import type { MarkdownProps } from './Markdown.tsx';

// The parser is large, and most sessions never show a document.
const Markdown = lazy(() => import('./Markdown.tsx'));

/** A whole document, such as a README. Its plain text shows until the parser is there. */
export function LazyMarkdown(props: MarkdownProps) {
  return (
    <Suspense fallback={<p className="md-plain">{props.text}</p>}>
      <Markdown {...props} />
    </Suspense>
  );
}
