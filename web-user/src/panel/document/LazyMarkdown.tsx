import { lazy, Suspense } from 'react';
import '#kit/markdown/markdown.css';
import { AnyText } from '#kit/ui/index.ts';
import type { MarkdownProps } from './Markdown.tsx';

// The parser is large, and most sessions never show a document.
const Markdown = lazy(() => import('./Markdown.tsx'));

/** A whole document, such as a README. Its plain text shows until the parser is there. */
export function LazyMarkdown(props: MarkdownProps) {
  const plainText = (
    <div className="md">
      <p className="md-plain">
        <AnyText>{props.text}</AnyText>
      </p>
    </div>
  );
  return (
    <Suspense fallback={plainText}>
      <Markdown {...props} />
    </Suspense>
  );
}
