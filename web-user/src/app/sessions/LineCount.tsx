import { Fragment } from 'react';

/** How many lines were added and removed. */
export interface LineCounts {
  add: number;
  del: number;
}

/** The same in both languages. */
const GROUPED = new Intl.NumberFormat('en-US');

/** Zeros say nothing, but for a change without any line. */
function partsOf({ add, del }: LineCounts): { kind: 'add' | 'del'; text: string }[] {
  return [
    ...(add > 0 || del === 0 ? [{ kind: 'add' as const, text: `+${GROUPED.format(add)}` }] : []),
    ...(del > 0 ? [{ kind: 'del' as const, text: `−${GROUPED.format(del)}` }] : []),
  ];
}

/** The same in words, for names. */
export function lineCountText(counts: LineCounts): string {
  return partsOf(counts)
    .map(({ text }) => text)
    .join(' ');
}

export function LineCount(counts: LineCounts) {
  return partsOf(counts).map(({ kind, text }, index) => (
    <Fragment key={kind}>
      {index > 0 && ' '}
      <span className={`ar-${kind}`}>{text}</span>
    </Fragment>
  ));
}
