import { memo, useEffect, useRef, useState, type CSSProperties } from 'react';
import { HighlightedCode } from '../../highlight/HighlightedCode.tsx';
import type { HighlightLine } from '../../highlight/highlightLine.ts';

// Code can be long, and it grows while the agent writes. So its lines stand in groups, each a box of
// its own: a new line makes the page measure only the last group, and groups out of sight stay plain
// until they come near.

const GROUP_LINES = 50;
const NEAR = '1000px';

export interface CodeLinesProps {
  code: string;
  lines: readonly HighlightLine[] | null;
}

export function CodeLines({ code, lines }: CodeLinesProps) {
  const texts = groupLines(code);
  return texts.map((text, index) => (
    <LineGroup
      key={index}
      text={text}
      start={index * GROUP_LINES}
      allLines={lines}
      isAlone={texts.length === 1}
    />
  ));
}

interface LineGroupProps {
  /** Ends with a line break, unless it's the last. */
  text: string;
  start: number;
  allLines: readonly HighlightLine[] | null;
  isAlone: boolean;
}

const LineGroup = memo(function LineGroup({ text, start, allLines, isAlone }: LineGroupProps) {
  const [wasNear, setWasNear] = useState(false);
  const box = useRef<HTMLSpanElement>(null);
  const hasColours = allLines !== null && (isAlone || wasNear);
  const isWaiting = allLines !== null && !hasColours;
  const lineCount = text.split('\n').length - Number(text.endsWith('\n'));

  useEffect(() => {
    if (!isWaiting || !box.current) return undefined;
    const observer = new IntersectionObserver(
      (entries) => setWasNear(entries.some(({ isIntersecting }) => isIntersecting)),
      { rootMargin: NEAR, scrollMargin: NEAR },
    );
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [isWaiting]);

  return (
    <span className="md-lines" ref={box} style={{ '--lines': lineCount } as CSSProperties}>
      {hasColours ? <HighlightedCode lines={allLines.slice(start, start + GROUP_LINES)} /> : text}
      {hasColours && text.endsWith('\n') && '\n'}
    </span>
  );
});

function groupLines(code: string): string[] {
  const lines = code.split('\n');
  const groups: string[] = [];
  for (let start = 0; start < lines.length; start += GROUP_LINES) {
    const end = start + GROUP_LINES;
    groups.push(lines.slice(start, end).join('\n') + (end < lines.length ? '\n' : ''));
  }
  return groups;
}
