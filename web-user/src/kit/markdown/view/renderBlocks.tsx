/*
 * Walks the top-level tokens once and draws each as an element, or a run of them together as one
 * block of HTML. Keys are positions in the token list, so a block keeps its element while text is
 * added after it.
 */
import type { Token } from 'marked';
import type { ReactNode } from 'react';
import { htmlGroupHtml } from '../engine/htmlGroup.ts';
import { htmlGroupEnd, needsHtml } from '../engine/htmlTags.ts';
import type { MarkdownRefs } from '../engine/refs.ts';
import type { MarkdownEnv } from '../env.ts';
import { HtmlBlock } from './HtmlBlock.tsx';
import { renderBlock } from './renderBlock.tsx';

/** Draws blocks: those with HTML in them as sanitised HTML, all others as elements. */
export function renderBlocks(
  tokens: readonly Token[],
  env: MarkdownEnv,
  refs: MarkdownRefs,
): ReactNode[] {
  const context = { env, refs, inLink: false, depth: 0 };
  const elements: ReactNode[] = [];

  let groupEnd = -1;
  for (const [index, token] of tokens.entries()) {
    if (index <= groupEnd) continue;
    const end = needsHtml(token) ? htmlGroupEnd(tokens, index) : -1;
    const html =
      end === -1 ? null : htmlGroupHtml(tokens.slice(index, end + 1), refs, env.headingShift ?? 1);
    // Null means that no HTML could be made: this token is drawn as an element and the next gets
    // its own try. An empty string means there is nothing to show, but the whole group is still
    // passed over.
    if (html === null) {
      elements.push(renderBlock(token, index, context));
      continue;
    }
    groupEnd = end;
    if (html) elements.push(<HtmlBlock key={index} html={html} env={env} />);
  }
  return elements;
}
