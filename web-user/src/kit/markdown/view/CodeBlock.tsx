/*
 * Draws a block of code and gets its colours from the environment's highlighter. `useHighlighted`
 * takes known colours from `peekCode` during rendering and otherwise asks `code` in an effect;
 * until an answer comes, the lines are null.
 */
import { useEffect, useId, useMemo, useState } from 'react';
import type { HighlightLine } from '../../highlight/highlightLine.ts';
import type { CodeBlockProps, MarkdownEnv } from '../env.ts';
import { PlainCodeBlock } from './PlainCodeBlock.tsx';

export interface HighlightedCodeBlockProps extends Omit<CodeBlockProps, 'lines'> {
  env: MarkdownEnv;
}

/** A block of code. It gets its colours once it's complete, and is plain until then. */
export function CodeBlock({ lang, code, complete, env }: HighlightedCodeBlockProps) {
  // Without a highlighter the hook neither looks up nor asks.
  const highlighter = complete && lang !== '' ? env.highlighter : undefined;
  const lines = useHighlighted(code, lang, highlighter);
  const block = { lang, code, complete, lines };
  return env.renderCode ? env.renderCode(block) : <PlainCodeBlock {...block} />;
}

function useHighlighted(
  code: string,
  lang: string,
  highlighter: MarkdownEnv['highlighter'],
): readonly HighlightLine[] | null {
  const key = useId();
  const known = useMemo(() => highlighter?.peekCode(code, lang), [highlighter, code, lang]);
  const [answer, setAnswer] = useState<{ to: string; lines: HighlightLine[] | null }>();
  // Stored with the answer, so colours that belong to earlier code are not laid over new code.
  const question = `${lang}\0${code}`;
  const isAsking = highlighter !== undefined && known === undefined;

  useEffect(() => {
    if (!isAsking) return undefined;
    let isWanted = true;
    void highlighter.code(key, code, lang).then((lines) => {
      if (isWanted) setAnswer({ to: question, lines });
      isWanted = false;
    });
    return () => {
      // The flag is still set only while the answer is outstanding, so a finished request isn't
      // cancelled. Clearing it makes a late answer count for nothing.
      if (isWanted) highlighter.cancel(key);
      isWanted = false;
    };
  }, [isAsking, highlighter, key, code, lang, question]);

  if (known) return known;
  return answer?.to === question ? answer.lines : null;
}
