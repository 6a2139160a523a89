import type { PersistedEvent } from '@qd/contracts/events.ts';
import { deepEqual, sameElements } from '../deepEqual.ts';
import { rowKey, type DividerRow, type TimelineRow } from '../timeline/rows.ts';
import { FORK_DIVIDER_ITEM } from './foldBlock.ts';
import { buildBlockRows } from './rows.ts';
import { TimelineFold, type FoldBlock, type TimelineFoldOptions } from './timelineFold.ts';

/** Ends a forked session that has no events of its own yet. */
export const FORK_DIVIDER: DividerRow = {
  ...FORK_DIVIDER_ITEM,
  key: rowKey('fork', 'divider', FORK_DIVIDER_ITEM.key),
  turnId: 'fork',
};

/** The rows of one block; without a block, the fork divider. */
interface Section {
  readonly block?: FoldBlock;
  readonly rows: readonly TimelineRow[];
}

const FORK_SECTION: Section = { rows: [FORK_DIVIDER] };

/**
 * Keeps a session's rows up to date while its events arrive. Only blocks that the fold folded again
 * are turned into rows again, and of those each row that stays equal stays the same object.
 */
export class TimelineDeriver {
  private readonly fold: TimelineFold;
  private readonly forkLastSeq: number | undefined;
  private readonly sections: Section[];
  /** Put together when it is asked for. */
  private flat: readonly TimelineRow[] | undefined;

  constructor(options: TimelineFoldOptions = {}) {
    this.fold = new TimelineFold(options);
    this.forkLastSeq = options.forkLastSeq;
    this.sections = this.forkLastSeq ? [FORK_SECTION] : [];
  }

  /** A block that did not change is the same object as before. */
  get blocks(): readonly FoldBlock[] {
    return this.fold.blocks;
  }

  /** How many blocks the last `append` folded. */
  get lastFolded(): number {
    return this.fold.lastFolded;
  }

  /** Seq of the last event that was folded, 0 before the first. */
  get maxSeq(): number {
    return this.fold.blocks.at(-1)?.events.at(-1)?.seq ?? 0;
  }

  /** The same list until an `append` returns true. */
  rows(): readonly TimelineRow[] {
    this.flat ??= rowsOf(this.sections);
    return this.flat;
  }

  /** Takes in newer events. Returns whether the rows changed. */
  append(events: readonly PersistedEvent[]): boolean {
    this.fold.append(events);
    const { blocks, changedAt, carry, index } = this.fold;

    // A session may have tens of thousands of rows: only those behind the first change are walked.
    const before = this.sections.splice(changedAt);
    const sectionsBefore = new Map(before.map((section) => [section.block?.firstSeq, section]));
    const after = blocks.slice(changedAt).map((block): Section => {
      const section = sectionsBefore.get(block.firstSeq);
      if (section?.block === block) return section;
      return { block, rows: keepEqualRows(buildBlockRows(block, index), section?.rows) };
    });
    if (this.forkLastSeq && !carry.divided) after.push(FORK_SECTION);
    for (const section of after) this.sections.push(section);

    if (sameElements(rowsOf(before), rowsOf(after))) return false;
    this.flat = undefined;
    return true;
  }
}

function rowsOf(sections: readonly Section[]): readonly TimelineRow[] {
  return new Array<TimelineRow>().concat(...sections.map(({ rows }) => rows));
}

function keepEqualRows(
  rows: readonly TimelineRow[],
  rowsBefore: readonly TimelineRow[] = [],
): readonly TimelineRow[] {
  const byKey = new Map(rowsBefore.map((row) => [row.key, row]));
  return rows.map((row) => {
    const rowBefore = byKey.get(row.key);
    return rowBefore && deepEqual(row, rowBefore) ? rowBefore : row;
  });
}
