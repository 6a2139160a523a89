import { Suspense } from 'react';
import '#kit/markdown/markdown.css';
import { latePart } from '#app/late-parts/index.ts';
import { AnyText } from '#kit/ui/index.ts';
import type { MarkdownProps } from './Markdown.tsx';

// The parser is large, and most sessions never show a document.
const Markdown = latePart(async () => (await import('./Markdown.tsx')).default, PlainText);

/** A whole document, such as a README. Its plain text shows until the parser is there. */
export function LazyMarkdown(props: MarkdownProps) {
  return (
    <Suspense fallback={<PlainText {...props} />}>
      <Markdown {...props} />
    </Suspense>
  );
}

function PlainText({ text }: MarkdownProps) {
  return (
    <div className="md">
      <p className="md-plain">
        <AnyText>{text}</AnyText>
      </p>
    </div>
  );
}
