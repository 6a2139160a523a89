import rehypeHighlight from 'rehype-highlight';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkCjkFriendlyStrikethrough from 'remark-cjk-friendly-gfm-strikethrough';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { markUrlEnds, removeUrlEnds } from './bareUrls.ts';
import { makeSafe, nameCheckboxes, wrapLongWords, wrapPhrases } from './elementSteps.ts';
import { isTooCostly, limitBlocks, limitMarks } from './limits.ts';
import { linkifyPreviews } from './linkifyPreviews.ts';
import type { ElementTree, MarkdownNode, MarkdownTree } from './trees.ts';

/** One tilde stays a character, as in answers: `20~25 minutes or 30~35` is no strike. */
const STRIKES = { singleTilde: false };

const processor = unified()
  .use(remarkParse)
  .use(remarkGfm, STRIKES)
  .use(remarkCjkFriendly)
  .use(remarkCjkFriendlyStrikethrough, STRIKES)
  .use(limitMarks)
  .use(() => removeUrlEnds)
  .use(() => linkifyPreviews)
  .use(() => limitBlocks)
  // Keeps HTML recognisable, so that it can be left out.
  .use(remarkRehype, { allowDangerousHtml: true })
  .use(rehypeHighlight, { detect: false })
  .freeze();

/** Turns Markdown into a tree of safe elements. The costly step: keep the result. */
export function buildMarkdownTree(text: string, phrases = false): ElementTree {
  const tree = readTree(text);
  makeSafe(tree);
  nameCheckboxes(tree);
  wrapLongWords(tree);
  if (phrases) wrapPhrases(tree);
  return tree;
}

function readTree(text: string): ElementTree {
  try {
    return processor.runSync(parse(text));
  } catch {
    // Nested too deeply, or a fault of the parser: the reader still gets every word.
    return processor.runSync(plainTree(text));
  }
}

function parse(text: string): MarkdownTree {
  return isTooCostly(text) ? plainTree(text) : processor.parse(markUrlEnds(text));
}

function plainTree(text: string): MarkdownTree {
  const data = { hProperties: { className: ['md-plain'] } };
  const words: MarkdownNode = {
    type: 'paragraph',
    data,
    children: [{ type: 'text', value: text }],
  };
  return { type: 'root', children: [words] };
}
