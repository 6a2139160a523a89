// What the benchmark sees of the transcript in the page.

export function scroller(): HTMLElement {
  return document.querySelector<HTMLElement>('.tl-scroll')!;
}

/** How far the end of the transcript is from the view. */
export function endGap(): number {
  const { scrollHeight, scrollTop, clientHeight } = scroller();
  return scrollHeight - scrollTop - clientHeight;
}

/** Waits for the next frame, and gives how long the page worked for it. */
export function afterFrame(): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const start = performance.now();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - start);
      port2.postMessage(null);
    });
  });
}

function rowsInView(): DOMRect[] {
  return Array.from(document.querySelectorAll('.tl-item'), (item) => item.getBoundingClientRect())
    .filter(({ top, bottom }) => bottom > 0 && top < innerHeight)
    .toSorted((a, b) => a.top - b.top);
}

/** Where the rows in view stand. */
export function layout(): string {
  return rowsInView()
    .map(({ top, bottom }) => `${Math.round(top)}-${Math.round(bottom)}`)
    .join(' ');
}

/** Whether rows fill the view, but for the space before the first and behind the last. */
export function isCovered(): boolean {
  let end = 24;
  for (const { top, bottom } of rowsInView()) {
    if (top > end + 1) return false;
    end = Math.max(end, bottom);
  }
  return end >= innerHeight - 25;
}

/** Each visible line of text with its place. Lines that are there twice are left out. */
export function textLines(): Map<string, number> {
  const lines = new Map<string, number>();
  const twice = new Set<string>();
  const texts = document.createTreeWalker(scroller(), NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { data } = texts.currentNode as Text;
    const range = new Range();
    range.selectNode(texts.currentNode);
    for (const [line, { top, height }] of [...range.getClientRects()].entries()) {
      if (height === 0 || top < 0 || top > innerHeight) continue;
      const name = `${line}:${data}`;
      if (lines.has(name)) twice.add(name);
      lines.set(name, top);
    }
  }
  for (const name of twice) lines.delete(name);
  return lines;
}

/** How far the lines moved that were there before and still are. */
export function movedBy(
  before: ReadonlyMap<string, number>,
  after: ReadonlyMap<string, number>,
): number {
  const common = [...before].filter(([line]) => after.has(line));
  if (common.length === 0) throw new Error('Nothing of what was in view is left.');
  return Math.max(...common.map(([line, top]) => Math.abs((after.get(line) ?? 0) - top)));
}
