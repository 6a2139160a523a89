import { Marked, Renderer, type Token } from 'marked';
import { currentLang } from '../../text/language.ts';
import { sanitizeHtml } from '../safety/sanitizer.ts';
import { decodeEntities } from './entities.ts';
import type { FootnoteDefToken, FootnoteRefToken } from './footnotes.ts';
import { escapeHtml, escapeOtherTags } from './htmlTags.ts';
import type { MarkdownRefs } from './refs.ts';

interface HtmlGroup {
  last: Token;
  key: string;
  html: string | null;
}

/** Tens of thousands of elements would hold up the page. */
const MAX_HTML_LENGTH = 50_000;

/** By the first block. Blocks that won't change are the same objects every time. */
const groups = new WeakMap<Token, HtmlGroup>();

/**
 * Clean HTML for blocks that hold some, sanitised together: one alone may open what another closes.
 * Null when that fails, and then their tags must be shown as text.
 */
export function htmlGroupHtml(
  group: readonly Token[],
  refs: MarkdownRefs,
  headingShift: number,
): string | null {
  const [first] = group;
  const last = group.at(-1);
  if (!first || !last) return '';

  // An image without a description is named in the current language.
  const key = `${refs.key}|${headingShift}|${currentLang()}`;
  const known = groups.get(first);
  if (known?.last === last && known.key === key) return known.html;

  const rendered = toHtml(group, refs, headingShift);
  const html = rendered && (rendered.length > MAX_HTML_LENGTH ? null : sanitizeHtml(rendered));
  groups.set(first, { last, key, html });
  return html;
}

/** HTML as the agent wrote it, not safe to show. Null when it can't be made. */
function toHtml(
  tokens: readonly Token[],
  { footnotes }: MarkdownRefs,
  headingShift: number,
): string | null {
  const renderer = new Marked({
    renderer: {
      html({ text }) {
        return escapeOtherTags(text);
      },
      table(token) {
        return `<div class="md-table">${Renderer.prototype.table.call(this, token)}</div>`;
      },
      heading({ tokens: content, depth }) {
        const level = Math.min(6, depth + Math.max(0, headingShift));
        return `<h${level}>${this.parser.parseInline(content)}</h${level}>\n`;
      },
    },
    extensions: [
      {
        name: 'footnoteRef',
        renderer(token) {
          const { id, raw } = token as FootnoteRefToken;
          const footnote = footnotes.get(id);
          if (!footnote) return escapeHtml(raw);
          const title = escapeHtml(decodeEntities(footnote.text));
          return `<sup class="md-fnref" title="${title}">${footnote.n}</sup>`;
        },
      },
      {
        name: 'footnoteDef',
        renderer(token) {
          const { id, tokens: content } = token as FootnoteDefToken;
          const mark = footnotes.get(id)?.n ?? escapeHtml(id);
          const text = this.parser.parseInline(content);
          return `<div class="md-fn"><sup>${mark}</sup> ${text}</div>\n`;
        },
      },
    ],
  });
  try {
    return renderer.parser([...tokens]);
  } catch {
    return null;
  }
}
