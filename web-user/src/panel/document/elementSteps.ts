import { lookUp } from '@qd/core/lookUp.ts';
import { safeUrl } from '#kit/page/safeUrl.ts';
import { hasLongWord } from '#kit/text/longWord.ts';
import { splitPhrases } from '#kit/ui/index.ts';
import type { ElementNode, ElementTree } from './trees.ts';

/** Where an attribute holds an address. `true` stands for every element. */
const URL_ATTRIBUTES: Readonly<Record<string, readonly string[] | true>> = {
  action: ['form'],
  cite: ['blockquote', 'del', 'ins', 'q'],
  data: ['object'],
  formAction: ['button', 'input'],
  href: ['a', 'area', 'base', 'link'],
  icon: ['menuitem'],
  itemId: true,
  manifest: ['html'],
  ping: ['a', 'area'],
  poster: ['video'],
  src: ['audio', 'embed', 'iframe', 'img', 'input', 'script', 'source', 'track', 'video'],
};
const DEFAULT_PHRASE_SIZE = 3;

/** Leaves out HTML that stands in the text, and empties every address that isn't safe. */
export function makeSafe(parent: ElementTree | ElementNode): void {
  if (!('children' in parent)) return;
  parent.children = parent.children.filter(({ type }) => type !== 'raw');
  for (const node of parent.children) {
    if (node.type === 'element') {
      for (const [name, value] of Object.entries(node.properties)) {
        const elements = lookUp(URL_ATTRIBUTES, name);
        if (elements !== true && !elements?.includes(node.tagName)) continue;
        node.properties[name] = safeUrl(value);
      }
    }
    makeSafe(node);
  }
}

/** Gives the box of a task what is to be done for its name. */
export function nameCheckboxes(parent: ElementTree | ElementNode): void {
  if (!('children' in parent)) return;
  for (const node of parent.children) {
    if (node.type === 'element' && node.tagName === 'input') {
      node.properties.ariaLabel = parent.children.map(lineTextOf).join('').trim();
    }
    nameCheckboxes(node);
  }
}

/** Without the lists below a line, whose boxes have names of their own. */
function lineTextOf(node: ElementNode): string {
  if (node.type === 'text') return node.value;
  if (node.type !== 'element' || ['ul', 'ol'].includes(node.tagName)) return '';
  return node.children.map(lineTextOf).join('');
}

/** Sets data apart from prose, as `AnyText` does. */
export function wrapLongWords(tree: ElementTree): void {
  wrapTexts(tree, 'long-word', (text) => (hasLongWord(text) ? [text] : undefined));
}

/** Puts each phrase into an element of its own, so that streamed text can appear phrase by phrase. */
export function wrapPhrases(tree: ElementTree): void {
  const size = phraseSize();
  wrapTexts(tree, 'ar-ck', (text) => (text.trim() ? splitPhrases(text, { size }) : undefined));
}

/** Puts the pieces of each text into elements with a class. A text without pieces stays as it is. */
function wrapTexts(
  parent: ElementTree | ElementNode,
  className: string,
  piecesOf: (text: string) => string[] | undefined,
): void {
  if (!('children' in parent)) return;
  parent.children = parent.children.flatMap((node): ElementNode[] => {
    const pieces = node.type === 'text' ? piecesOf(node.value) : undefined;
    if (!pieces) {
      wrapTexts(node, className, piecesOf);
      return [node];
    }
    return pieces.map((value) => ({
      type: 'element',
      tagName: 'span',
      properties: { className: [className] },
      children: [{ type: 'text', value }],
    }));
  });
}

function phraseSize(): number {
  if (typeof document === 'undefined') return DEFAULT_PHRASE_SIZE;
  const value = getComputedStyle(document.documentElement).getPropertyValue('--tv-stream-phrase');
  const size = Number(value);
  return Number.isFinite(size) && size > 0 ? size : DEFAULT_PHRASE_SIZE;
}
