import type { PersistedEvent } from '@qd/contracts/events.ts';
import { byKey, keepEqual } from '../../deepEqual.ts';
import type { FoldContext } from './blockDraft.ts';
import { cutBlocks, type Cut, type CutStart } from './cutBlocks.ts';
import { foldBlock } from './foldBlock.ts';
import { INITIAL_CARRY, sameCarry, type FoldCarry } from './foldCarry.ts';
import { createFoldIndex, indexEvents, type FoldIndex } from './foldIndex.ts';
import type { SessionEvent } from '../events/sessionEvent.ts';
import {
  isSuperseded,
  supersededMarks,
  supersededRange,
  supersededRanges,
  type SupersededRange,
} from './superseded.ts';
import type { LocalAnswer, TimelineItem } from './timelineItem.ts';

export * from '../notices/notices.ts';

/** A turn's events, or a part of those of a long turn, and the items folded from them. */
export interface FoldBlock extends Cut {
  readonly firstSeq: number;
  readonly carryIn: Readonly<FoldCarry>;
  readonly carryOut: Readonly<FoldCarry>;
  readonly items: readonly TimelineItem[];
}

export interface TimelineFoldOptions {
  /** The last event copied from the session that this one was forked from. */
  forkLastSeq?: number;
  /** The user's own answers, by approval id. */
  answers?: ReadonlyMap<string, LocalAnswer>;
  /** How many events of a long turn are folded at once. */
  blockEvents?: number;
}

/**
 * Folds a session's events into items, block by block:
 *
 *   events  ──cut──▶  blocks  ──fold, each with the carry of the one before──▶  items
 *              └──index: what a later event changes in an earlier block
 *
 * Appending folds the last block again and those that the new events reach back into. All other
 * blocks stay the same objects, which is how rows and subagent views know what to keep.
 */
export class TimelineFold {
  /** How many blocks the last `append` or `rebuild` folded. */
  lastFolded = 0;
  /** Position of the first block that the last `append` or `rebuild` may have changed. */
  changedAt = 0;
  private readonly opts: TimelineFoldOptions;
  private readonly raw: PersistedEvent[] = [];
  private ranges: readonly SupersededRange[] = [];
  private context: FoldContext;
  private readonly blockList: FoldBlock[] = [];
  private flat: readonly TimelineItem[] | undefined;

  constructor(opts: TimelineFoldOptions = {}) {
    this.opts = opts;
    this.context = this.createContext([]);
  }

  get index(): FoldIndex {
    return this.context.index;
  }

  /** Kept up to date in place: a long session's list is too long to copy for each event. */
  get blocks(): readonly FoldBlock[] {
    return this.blockList;
  }

  /** How things stand after the last event. */
  get carry(): Readonly<FoldCarry> {
    return this.blockList.at(-1)?.carryOut ?? INITIAL_CARRY;
  }

  items(): readonly TimelineItem[] {
    this.flat ??= this.blockList.flatMap(({ items }) => items);
    return this.flat;
  }

  /** Adds events in rising order. Those that are not newer than the last one are ignored. */
  append(events: readonly PersistedEvent[]): void {
    this.lastFolded = 0;
    this.changedAt = this.blockList.length;
    const lastSeq = this.raw.at(-1)?.seq ?? 0;
    const added = events.filter(({ seq }) => seq > lastSeq);
    for (const event of added) this.raw.push(event);

    if (added.some((event) => this.changesHistory(event))) {
      this.rebuild();
      return;
    }
    const visible = added.filter((event) => !isSuperseded(event, this.ranges));
    if (visible.length > 0) this.refold(visible, indexEvents(this.index, visible));
  }

  /** Folds everything again from scratch. */
  rebuild(): void {
    this.ranges = supersededRanges(this.raw);
    const visible = this.raw.filter((event) => !isSuperseded(event, this.ranges));
    this.context = this.createContext(visible);
    this.blockList.length = 0;
    this.lastFolded = 0;
    this.refold(visible, indexEvents(this.index, visible));
  }

  private createContext(visible: readonly PersistedEvent[]): FoldContext {
    return {
      index: createFoldIndex(),
      forkLastSeq: this.opts.forkLastSeq,
      answers: this.opts.answers ?? new Map(),
      foldAt: supersededMarks(this.ranges, visible),
    };
  }

  /** Whether an event hides others, or shows a mark that stands elsewhere until now. */
  private changesHistory(event: PersistedEvent): boolean {
    return supersededRange(event) !== undefined || this.ranges.some(({ to }) => to === event.seq);
  }

  /** Folds the last block with the new events, and the blocks that hold marked seqs. */
  private refold(added: readonly PersistedEvent[], marked: readonly number[]): void {
    const stale = new Set<FoldBlock>();
    const recutAt = this.recutAt(added);
    let first = recutAt;
    for (const seq of marked) {
      const position = this.blockOf(seq);
      const block = this.blockList[position];
      // The new events are folded anyway.
      if (!block || seq > (block.events.at(-1)?.seq ?? 0)) continue;
      stale.add(block);
      first = Math.min(first, position);
    }

    const recut = this.blockList.slice(recutAt);
    const cuts = [
      ...this.blockList.slice(first, recutAt),
      ...cutBlocks(
        [...recut.flatMap(({ events }) => events), ...added],
        this.opts.blockEvents,
        recut[0] && cutStart(recut[0]),
      ),
    ];
    const before = this.blockList.splice(first);
    for (const [position, cut] of cuts.entries()) {
      const block = before[position];
      const isUnchanged =
        block !== undefined &&
        !stale.has(block) &&
        block.turnSeq === cut.turnSeq &&
        block.firstSeq === cut.events[0]?.seq &&
        block.events.length === cut.events.length &&
        sameCarry(block.carryIn, this.carry);
      this.blockList.push(isUnchanged ? block : this.fold(cut, this.carry, block?.items));
    }
    this.changedAt = first;
    this.flat = undefined;
  }

  /** Position of the first block that new events may cut in another place. */
  private recutAt(added: readonly PersistedEvent[]): number {
    const isTurnStart = ({ type, payload }: SessionEvent) =>
      type === 'status' && payload?.status === 'turn_started';
    const last = this.blockList.length - 1;
    if (!(added as readonly SessionEvent[]).some(isTurnStart)) return Math.max(0, last);
    return Math.max(
      0,
      this.blockList.findLastIndex(({ firstSeq, turnSeq }) => firstSeq === turnSeq),
    );
  }

  private fold(
    { turnSeq, events }: Cut,
    carryIn: Readonly<FoldCarry>,
    itemsBefore: readonly TimelineItem[] = [],
  ): FoldBlock {
    this.lastFolded += 1;
    const { items, carry: carryOut } = foldBlock(events, carryIn, this.context);
    const firstSeq = events[0]?.seq ?? 0;
    return {
      turnSeq,
      firstSeq,
      events,
      carryIn,
      carryOut,
      items: keepEqual(items, byKey(itemsBefore)),
    };
  }

  /** Position of the block that holds a seq, -1 before the first block. */
  private blockOf(seq: number): number {
    let low = 0;
    let high = this.blockList.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if ((this.blockList[middle]?.firstSeq ?? 0) <= seq) low = middle + 1;
      else high = middle;
    }
    return low - 1;
  }
}

function cutStart({ turnSeq, carryIn }: FoldBlock): CutStart {
  const hasTurn = (carryIn.lastTurn?.seq ?? 0) >= turnSeq;
  return { turnSeq, isTurnOpen: carryIn.turnOpen, hasTurn };
}
