import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useVirtualizer } from '@tanstack/react-virtual';
import { useEffect } from 'react';
import type { SlashListProps } from './SlashMenu.tsx';
import { Heading, Option, startsOf } from './slashRows.tsx';

const HEADING_HEIGHT = 28;
const COMMAND_HEIGHT = 54;
const MENU_MARGIN = 5;

type Row = { label: TextPair } | { command: SlashCommand; position: number };

interface LongSlashListProps extends SlashListProps {
  /** What scrolls. */
  list: HTMLElement;
}

/** Of many commands, only those in view are in the page. */
export function LongSlashList({ groups, list, ...rest }: LongSlashListProps) {
  const starts = startsOf(groups);
  const rows = groups.flatMap<Row>(({ label, commands }, group) => [
    { label },
    ...commands.map((command, at) => ({ command, position: starts[group]! + at })),
  ]);
  const currentRow = rows.findIndex((row) => 'command' in row && row.command === rest.current);
  // oxlint-disable-next-line react/incompatible-library -- drawn anew whenever the list scrolls
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list,
    estimateSize: (at) => ('command' in rows[at]! ? COMMAND_HEIGHT : HEADING_HEIGHT),
    overscan: 8,
    paddingStart: MENU_MARGIN,
    paddingEnd: MENU_MARGIN,
    // The text area points to the current row, so that one is always in the page.
    rangeExtractor: ({ startIndex, endIndex, overscan, count }) => {
      const from = Math.max(0, startIndex - overscan);
      const to = Math.min(count - 1, endIndex + overscan);
      const shown = new Set(Array.from({ length: to - from + 1 }, (_, at) => from + at));
      if (currentRow !== -1) shown.add(currentRow);
      return [...shown].toSorted((a, b) => a - b);
    },
  });
  useEffect(() => {
    if (currentRow !== -1) virtualizer.scrollToIndex(currentRow, { align: 'auto' });
  }, [virtualizer, currentRow]);

  return (
    <div className="slash-sizer" style={{ height: virtualizer.getTotalSize() }}>
      {virtualizer.getVirtualItems().map(({ index, start }) => {
        const row = rows[index]!;
        return (
          <div
            key={index}
            ref={virtualizer.measureElement}
            data-index={index}
            style={{ translate: `0 ${start}px` }}
          >
            {'command' in row ? <Option {...rest} {...row} /> : <Heading {...row} />}
          </div>
        );
      })}
    </div>
  );
}
