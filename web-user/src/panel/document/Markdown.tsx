import { toJsxRuntime } from 'hast-util-to-jsx-runtime';
import { memo, useMemo } from 'react';
import { Fragment, jsx, jsxs } from 'react/jsx-runtime';
import '#kit/highlight/highlight.css';
import { buildMarkdownTree } from './buildMarkdownTree.ts';
import { documentElements } from './documentElements.tsx';
import { useMarkdownCache, type MarkdownCache } from './MarkdownCacheProvider.tsx';
import './markdownDocument.css';
import type { ElementTree } from './trees.ts';

/** Longer documents would fill the memory. */
const MAX_CACHED_TEXT = 65_536;

export interface MarkdownProps {
  text: string;
  /** Puts each phrase into an element of its own, for text that appears while it streams. */
  phrases?: boolean;
}

/** A whole document. Screens use `LazyMarkdown`, which loads this module when it's needed. */
export const Markdown = memo(function Markdown({ text, phrases = false }: MarkdownProps) {
  const cache = useMarkdownCache();
  const content = useMemo(() => {
    const tree = phrases ? buildMarkdownTree(text, phrases) : cachedTree(text, cache);
    return toJsxRuntime(tree, {
      Fragment,
      jsx,
      jsxs,
      components: documentElements,
      ignoreInvalidStyle: true,
    });
  }, [text, phrases, cache]);

  return <div className="md md-doc">{content}</div>;
});

export default Markdown;

function cachedTree(text: string, cache: MarkdownCache | undefined): ElementTree {
  if (!cache || text.length > MAX_CACHED_TEXT) return buildMarkdownTree(text);
  const tree = cache.get(text) ?? buildMarkdownTree(text);
  cache.set(text, tree);
  return tree;
}
