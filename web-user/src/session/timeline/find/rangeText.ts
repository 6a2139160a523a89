const BLOCK = 'p, li, h1, h2, h3, h4, h5, h6, pre, blockquote, tr, div';
const CELL = 'td, th';
const EXCLUDED = '[hidden], [aria-hidden="true"], [data-copy="exclude"]';

/** What a user sees of a range: its visible words, with a line for each block. */
export function rangeText(range: Range): string {
  let text = '';
  let last: Text | undefined;
  for (const node of textNodesIn(range)) {
    const from = node === range.startContainer ? range.startOffset : 0;
    const to = node === range.endContainer ? range.endOffset : node.length;
    const part = node.data.slice(from, to);
    if (part === '' || !isVisible(node)) continue;
    if (text !== '' && last) text += separator(last, node);
    text += part;
    last = node;
  }
  return text;
}

function* textNodesIn(range: Range): Generator<Text> {
  const root = range.commonAncestorContainer;
  if (root instanceof Text) {
    yield root;
    return;
  }
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const node = texts.currentNode as Text;
    if (range.intersectsNode(node)) yield node;
  }
}

function isVisible({ parentElement }: Text): boolean {
  return (
    parentElement !== null &&
    !parentElement.closest(EXCLUDED) &&
    parentElement.checkVisibility({ visibilityProperty: true })
  );
}

function separator(before: Text, after: Text): '' | '\n' | '\t' {
  const differs = (selector: string) =>
    before.parentElement?.closest(selector) !== after.parentElement?.closest(selector);
  if (differs(BLOCK)) return '\n';
  return after.parentElement?.closest(CELL) && differs(CELL) ? '\t' : '';
}
