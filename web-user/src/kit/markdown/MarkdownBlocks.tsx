import { memo } from 'react';
import { lexCached } from './engine/lexer.ts';
import { EMPTY_REFS, type MarkdownRefs } from './engine/refs.ts';
import { useMarkdownEnv } from './env.ts';
import './markdown.css';
import { renderBlocks } from './view/renderBlocks.tsx';

export interface MarkdownBlocksProps {
  raw: string;
  /** Of the text, where the caller has one. */
  hash?: string;
  refs?: MarkdownRefs;
}

/** A finished text, or a finished part of one. Place it in an element of class "md". */
export const MarkdownBlocks = memo(function MarkdownBlocks({
  raw,
  hash,
  refs = EMPTY_REFS,
}: MarkdownBlocksProps) {
  const env = useMarkdownEnv();
  const usedRefs = refsUsedBy(raw, refs);
  return renderBlocks(lexCached(raw, usedRefs, hash), env, usedRefs);
}, drawsTheSame);

/** A text without a bracket refers to nothing, so that no definition changes it. */
export function refsUsedBy(text: string, refs: MarkdownRefs): MarkdownRefs {
  return text.includes('[') ? refs : EMPTY_REFS;
}

function drawsTheSame(before: MarkdownBlocksProps, now: MarkdownBlocksProps): boolean {
  return (
    before.raw === now.raw &&
    before.hash === now.hash &&
    (before.refs === now.refs || !now.raw.includes('['))
  );
}
