import type { Token } from 'marked';
import { childTokens, MAX_DEPTH } from './tokens.ts';

// Agents write some HTML, but also `List<String>`, which only looks like it. Only tags of this list
// count, and only in lower case or, with two letters or more, in capitals.

const TAGS = new Set(
  [
    'a abbr address article aside b bdi bdo blockquote br caption center cite code col colgroup dd',
    'del details dfn div dl dt em figcaption figure footer h1 h2 h3 h4 h5 h6 header hgroup hr i img',
    'ins kbd li mark ol p pre q rp rt ruby s samp section small span strike strong sub summary sup',
    'table tbody td tfoot th thead tr tt u ul var wbr svg path',
    'math mi mn mo ms mtext mrow msup msub msubsup mfrac msqrt mroot mtable mtr mtd mspace mstyle',
    'munder mover munderover semantics annotation',
    // The sanitiser removes these. As text they would only be noise.
    'script style iframe frame frameset embed form button input textarea select video audio source',
    'track picture dialog base link meta noscript',
  ].flatMap((names) => names.split(' ')),
);
const CONTAINERS = new Set(
  'details div section article aside center figure blockquote dl ol ul table'.split(' '),
);

const TAG = /<(\/?)([a-z][\w-]*)(?:\s[^<>]*?)?(\/?)>/gi;
const COMMENT = /<!--[\s\S]*?(?:-->|$)/g;

/** Whether a block holds HTML that must be shown as such. A line break alone needs none of that. */
export function needsHtml(token: Token, depth = 0): boolean {
  if (!token.raw?.includes('<')) return false;
  if (token.type === 'html') return isHtml(token.raw);
  return depth < MAX_DEPTH && childTokens(token).some((child) => needsHtml(child, depth + 1));
}

/** How many containers are open after a block, given how many were open before it. */
export function containerDepthAfter(token: Token, depthBefore: number): number {
  if (token.type !== 'html' || !('block' in token) || !token.block) return depthBefore;
  let depth = depthBefore;
  for (const [, closing, name = '', selfClosing] of token.raw.replace(COMMENT, '').matchAll(TAG)) {
    if (selfClosing || !isListedTag(name) || !CONTAINERS.has(name.toLowerCase())) continue;
    depth = closing ? Math.max(0, depth - 1) : depth + 1;
  }
  return depth;
}

/** The last of the blocks that belong together, since a container is open between them. */
export function htmlGroupEnd(tokens: readonly Token[], first: number): number {
  let depth = 0;
  for (let index = first; index < tokens.length; index += 1) {
    depth = containerDepthAfter(tokens[index] as Token, depth);
    if (depth === 0) return index;
  }
  return tokens.length - 1;
}

/** Makes text of all tags that don't count. */
export function escapeOtherTags(html: string): string {
  return html.replace(TAG, (tag: string, _slash: string, name: string) =>
    isListedTag(name) ? tag : escapeHtml(tag),
  );
}

/** What a reader sees of HTML, without its markup. */
export function textOfHtml(html: string): string {
  return html.replace(COMMENT, '').replace(TAG, (tag: string, _slash: string, name: string) => {
    if (isLineBreak(tag)) return '\n';
    return isListedTag(name) ? '' : tag;
  });
}

export function isLineBreak(html: string): boolean {
  return /^<br\s*\/?>$/i.test(html.trim());
}

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

function isHtml(source: string): boolean {
  if (source.includes('<!--')) return true;
  const names = Array.from(source.matchAll(TAG), ([, , name = '']) => name);
  return names.some((name) => isListedTag(name) && !/^br$/i.test(name));
}

function isListedTag(name: string): boolean {
  const lower = name.toLowerCase();
  const isWrittenAsTag = name === lower || (name.length > 1 && name === name.toUpperCase());
  return isWrittenAsTag && TAGS.has(lower);
}
