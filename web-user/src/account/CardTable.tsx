import {
  memo,
  useRef,
  useState,
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { classNames, createNearnessWatch, itemByKey, useGrowingCount } from '#kit/ui/index.ts';
import './CardTable.css';

/** So many rows are added at a time. */
const STEP = 60;

export interface CardTableProps<Row> {
  /** What it lists, for those who don't see what stands above it. */
  label: string;
  caption?: string;
  columns: readonly { label: string; isAmount?: boolean }[];
  /** A new list begins at its top. */
  rows: readonly Row[];
  /** Draws a `tr`. Its first cell that can be pressed or read takes the `tabIndex`. */
  renderRow: (row: Row, tabIndex: 0 | -1) => ReactNode;
  /** It is wider than a narrow page, and takes the focus so that arrows scroll it. */
  isWide?: boolean;
  /** Stands in place of the rows. */
  note?: ReactNode;
  className?: string;
}

/**
 * A table that scrolls on its card, below a fixed head. There may be thousands of rows: those far
 * below are drawn when the user gets near. They are one stop on the way through the page; arrows move
 * from one to the next.
 */
export function CardTable<Row>(props: CardTableProps<Row>) {
  const { rows } = props;
  const [list, setList] = useState({ rows, version: 0 });
  if (list.rows !== rows) setList({ rows, version: list.version + 1 });
  return <Card key={list.version} {...props} />;
}

function Card<Row>({
  label,
  caption,
  columns,
  rows,
  renderRow,
  isWide,
  note,
  className,
}: CardTableProps<Row>) {
  const end = useRef<HTMLDivElement>(null);
  const [watch] = useState(() => createNearnessWatch('.tbl'));
  const count = useGrowingCount(watch, end, rows.length, STEP);
  return (
    <div
      className={classNames('tbl', className)}
      role="region"
      aria-label={label}
      tabIndex={isWide ? 0 : undefined}
    >
      <table onKeyDown={moveByKey}>
        {caption && <caption className="sr-only">{caption}</caption>}
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column.label} scope="col" className={column.isAmount ? 'r' : undefined}>
                {column.label}
              </th>
            ))}
          </tr>
        </thead>
        {note ? (
          <tbody>
            <tr className="tbl-note">
              <td colSpan={columns.length}>{note}</td>
            </tr>
          </tbody>
        ) : (
          Array.from({ length: Math.ceil(count / STEP) }, (_, step) => (
            <RowsOfStep key={step} rows={rows} renderRow={renderRow} step={step} />
          ))
        )}
      </table>
      <div ref={end} />
    </div>
  );
}

interface StepProps<Row> extends Pick<CardTableProps<Row>, 'rows' | 'renderRow'> {
  step: number;
}

function DrawStep<Row>({ rows, renderRow, step }: StepProps<Row>) {
  const own = rows.slice(step * STEP, (step + 1) * STEP);
  return (
    <tbody style={{ '--rows': own.length } as CSSProperties}>
      {own.map((row, index) => renderRow(row, step === 0 && index === 0 ? 0 : -1))}
    </tbody>
  );
}

/** Those that are there already aren't drawn again when more are added. */
const RowsOfStep = memo(DrawStep) as typeof DrawStep;

function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('[tabindex]')];
  const next = itemByKey(event.key, stops);
  if (!next) return;
  event.preventDefault();
  next.focus();
}
