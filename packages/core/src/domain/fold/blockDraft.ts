import type { FoldCarry } from './foldCarry.ts';
import type { FoldIndex } from './foldIndex.ts';
import type { Notice } from '../notices/notices.ts';
import type { LocalAnswer, SupersededItem, TimelineItem } from './timelineItem.ts';

/** What folding a block reads besides its events and the carry. */
export interface FoldContext {
  readonly index: FoldIndex;
  /** The last event copied from the session that this one was forked from. */
  readonly forkLastSeq?: number;
  /** By approval id. */
  readonly answers: ReadonlyMap<string, LocalAnswer>;
  /** Seq of an edited message → the mark of the history that it replaced. */
  readonly foldAt: ReadonlyMap<number, SupersededItem>;
}

/** The block that is being folded. Nobody else sees it before it is done. */
export interface BlockDraft {
  readonly context: FoldContext;
  readonly items: TimelineItem[];
  readonly carry: FoldCarry;
}

export function addNotice(draft: BlockDraft, seq: number, notice: Notice): void {
  draft.items.push({ kind: 'notice', key: `s${seq}`, ...notice });
}
