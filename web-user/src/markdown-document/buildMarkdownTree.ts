import rehypeHighlight from 'rehype-highlight';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkCjkFriendlyStrikethrough from 'remark-cjk-friendly-gfm-strikethrough';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { markUrlEnds, removeUrlEnds } from './bareUrls.ts';
import { makeSafe, wrapPhrases } from './elementSteps.ts';
import { isTooDeep, limitMarks, limitTables } from './limits.ts';
import { linkifyPreviews } from './linkifyPreviews.ts';
import type { ElementTree } from './trees.ts';

const processor = unified()
  .use(remarkParse)
  .use(remarkGfm)
  .use(remarkCjkFriendly)
  .use(remarkCjkFriendlyStrikethrough)
  .use(limitMarks)
  .use(() => removeUrlEnds)
  .use(() => linkifyPreviews)
  .use(() => limitTables)
  // Keeps HTML recognisable, so that it can be left out.
  .use(remarkRehype, { allowDangerousHtml: true })
  .use(rehypeHighlight, { detect: false })
  .freeze();

/** Turns Markdown into a tree of safe elements. The costly step: keep the result. */
export function buildMarkdownTree(text: string, phrases = false): ElementTree {
  const tree = isTooDeep(text)
    ? plainTree(text)
    : processor.runSync(processor.parse(markUrlEnds(text)));
  makeSafe(tree);
  if (phrases) wrapPhrases(tree);
  return tree;
}

function plainTree(value: string): ElementTree {
  const properties = { className: ['md-plain'] };
  const children = [{ type: 'text' as const, value }];
  return { type: 'root', children: [{ type: 'element', tagName: 'p', properties, children }] };
}
