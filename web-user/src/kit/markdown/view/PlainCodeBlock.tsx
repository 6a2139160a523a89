/*
 * Puts code in a pre marked with its language and, while still incomplete, with data-open;
 * CodeLines draws the lines.
 */
import type { CodeBlockProps } from '../env.ts';
import { CodeLines } from './CodeLines.tsx';

/** The code alone, without a frame. */
export function PlainCodeBlock({ lang, code, complete, lines }: CodeBlockProps) {
  return (
    <pre className="md-pre" data-lang={lang || undefined} data-open={complete ? undefined : ''}>
      <code>
        <CodeLines code={code} lines={lines} />
      </code>
    </pre>
  );
}
