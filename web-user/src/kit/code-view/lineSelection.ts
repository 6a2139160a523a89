import { useEffect, useState, type RefObject } from 'react';

/**
 * The line in which a selection began. It must stay in the page, or the selection would end when the
 * line scrolls away.
 */
export function useSelectedLine(box: RefObject<HTMLElement | null>): number | undefined {
  const [selectedLine, setSelectedLine] = useState<number>();

  useEffect(() => {
    const follow = () => {
      const selection = getSelection();
      const start = selection?.isCollapsed === false ? selection.anchorNode : null;
      setSelectedLine(lineAround(start, box.current)?.index);
    };
    document.addEventListener('selectionchange', follow);
    return () => document.removeEventListener('selectionchange', follow);
  }, [box]);

  return selectedLine;
}

/**
 * The selected text, also of lines that aren't in the page, or only in part. Nothing for a selection
 * that leaves the box.
 */
export function selectedLinesText(box: HTMLElement, lines: readonly string[]): string | undefined {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return undefined;

  const range = selection.getRangeAt(0);
  const first = lineAround(range.startContainer, box);
  const last = lineAround(range.endContainer, box);
  if (!first || !last) return undefined;

  const selected = lines.slice(first.index, last.index + 1);
  const from = lengthBefore(first.element, range.startContainer, range.startOffset);
  const to = lengthBefore(last.element, range.endContainer, range.endOffset);
  // The end first: both may lie in one line.
  const isWhole = to >= last.element.textContent.length;
  if (!isWhole) selected.push((selected.pop() ?? '').slice(0, to));
  return [(selected[0] ?? '').slice(from), ...selected.slice(1)].join('\n');
}

function lineAround(node: Node | null, box: HTMLElement | null) {
  const parent = node instanceof Element ? node : node?.parentElement;
  const element = parent?.closest<HTMLElement>('[data-line]');
  if (!element || !box?.contains(element)) return undefined;
  return { element, index: Number(element.dataset.line) - 1 };
}

function lengthBefore(line: HTMLElement, container: Node, offset: number): number {
  const range = new Range();
  range.selectNodeContents(line);
  range.setEnd(container, offset);
  return range.toString().length;
}
