import { defaultRangeExtractor, useVirtualizer, type Range } from '@tanstack/react-virtual';
import {
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  type ClipboardEvent,
  type CSSProperties,
  type ReactNode,
} from 'react';
import { classNames } from '../ui/index.ts';
import './codeView.css';
import { widestLine } from './lines.ts';
import { selectedLinesText, useSelectedLine } from './lineSelection.ts';

/** Fewer lines are drawn within one frame. */
const WINDOWED_FROM = 1000;
/** How many lines are drawn beyond the view, on each side. */
const OVERSCAN = 20;
/** The usual size of the view, until it has been measured. */
const FIRST_VIEW = { width: 0, height: 420 };

export interface LineBoxProps {
  /** What stands in the box, for those who don't see it. */
  label: string;
  className: string;
  /** The same list means the same text. */
  lines: readonly string[];
  /** The same lines, as far as they are shown. */
  shownLines: readonly string[];
  /** In pixels. All lines have the same one, whatever fonts they need. */
  lineHeight: number;
  lineClass?: (index: number) => string | undefined;
  drawLine: (index: number) => ReactNode;
  /** Told which lines are near the view, from `start` to before `end`. */
  onShow?: (start: number, end: number) => void;
  /** Draws what lies over the lines, such as a search in them. */
  over?: DrawOverLines;
}

/** The lines as a search sees them, whether they are in the page or not. */
export interface LinesView {
  keys: readonly string[];
  textAt: (index: number) => string;
  /** Brings a line into the middle of the view. */
  reveal: (index: number) => void;
  container: HTMLElement;
}

export type DrawOverLines = (view: LinesView) => ReactNode;

/**
 * Lines of code that scroll both ways in a box of their own. Of a long text, only the lines around the
 * view are in the page, so it opens as fast as a short one.
 *
 * The box is as high as its text, up to `--code-height`, which whoever places it may set.
 */
export function LineBox(props: LineBoxProps) {
  const { label, className, lines, shownLines, lineHeight, lineClass, drawLine, onShow } = props;
  const box = useRef<HTMLDivElement>(null);
  const view = useLinesView(shownLines, lineHeight);
  const widest = useMemo(() => widestLine(shownLines), [shownLines]);
  const selectedLine = useSelectedLine(box);

  const isWindowed = lines.length >= WINDOWED_FROM;
  // oxlint-disable-next-line react/incompatible-library -- nothing memoizes what this hook returns
  const virtualizer = useVirtualizer({
    enabled: isWindowed,
    count: lines.length,
    getScrollElement: () => box.current,
    estimateSize: () => lineHeight,
    overscan: OVERSCAN,
    initialRect: FIRST_VIEW,
    rangeExtractor: useCallback((range) => linesToDraw(range, selectedLine), [selectedLine]),
  });
  const indexes = isWindowed ? virtualizer.getVirtualIndexes() : [...lines.keys()];
  const { startIndex = 0, endIndex = lines.length } = virtualizer.range ?? {};
  const start = Math.max(0, startIndex - OVERSCAN);
  const end = Math.min(lines.length, endIndex + 1 + OVERSCAN);
  useEffect(() => onShow?.(start, end), [onShow, start, end]);

  function copy(event: ClipboardEvent<HTMLElement>): void {
    const text = selectedLinesText(event.currentTarget, lines);
    if (text === undefined) return;
    event.clipboardData.setData('text/plain', text);
    event.preventDefault();
  }

  const size = { '--code-line': `${lineHeight}px`, height: lines.length * lineHeight };
  return (
    <div
      ref={(element) => {
        box.current = element;
        view.setContainer(element);
      }}
      className={classNames('code-box', className)}
      role="region"
      aria-label={label}
      tabIndex={0}
      data-lines={lines.length}
      onCopy={copy}
    >
      {view.current && props.over?.(view.current)}
      <div className="code-lines" data-widest={widest} style={size as CSSProperties}>
        {indexes.map((index, place) => {
          const missing = index - (indexes[place - 1] ?? -1) - 1;
          return (
            <div
              key={index}
              className={lineClass?.(index)}
              data-index={index}
              data-line={index + 1}
              style={missing > 0 ? { marginTop: missing * lineHeight } : undefined}
            >
              {drawLine(index)}
            </div>
          );
        })}
      </div>
    </div>
  );
}

function useLinesView(lines: readonly string[], lineHeight: number) {
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const current = useMemo(
    (): LinesView | null =>
      container && {
        keys: lines.map((_, index) => `${index}`),
        textAt: (index) => lines[index] ?? '',
        reveal(index) {
          container.scrollTo({ top: (index + 0.5) * lineHeight - container.clientHeight / 2 });
        },
        container,
      },
    [container, lines, lineHeight],
  );
  return { current, setContainer };
}

function linesToDraw(range: Range, selectedLine: number | undefined): number[] {
  const around = defaultRangeExtractor(range);
  if (selectedLine === undefined || selectedLine >= range.count) return around;
  return [...new Set([...around, selectedLine])].toSorted((a, b) => a - b);
}
