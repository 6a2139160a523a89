import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent } from '../events/sessionEvent.ts';
import type { SupersededItem } from './timelineItem.ts';

/** A stretch of history that an edited message replaced: from seq `from` up to, without, `to`. */
export interface SupersededRange {
  from: number;
  /** Seq of the message that replaced it. */
  to: number;
  count: number;
  /** Seq of the event that tells of it. */
  markerSeq: number;
}

export function supersededRanges(events: readonly PersistedEvent[]): SupersededRange[] {
  return events.flatMap((event) => supersededRange(event) ?? []);
}

export function supersededRange(event: PersistedEvent): SupersededRange | undefined {
  const { type, seq: markerSeq, payload } = event as SessionEvent;
  if (type !== 'status' || payload?.status !== 'messages_superseded') return undefined;
  if (!payload.superseded) return undefined;
  const { from_seq: from, new_seq: to, count } = payload.superseded;
  return { from, to, count, markerSeq };
}

/** The marker of a range may lie inside it, but does not hide itself. */
export function isSuperseded(event: PersistedEvent, ranges: readonly SupersededRange[]): boolean {
  if (event.superseded_by_seq) return true;
  return ranges.some(
    ({ from, to, markerSeq }) => event.seq >= from && event.seq < to && event.seq !== markerSeq,
  );
}

/**
 * The marks that show in place of replaced history, by the seq of the event that each stands before:
 * the replacing message, or the marker while that message is not loaded.
 */
export function supersededMarks(
  ranges: readonly SupersededRange[],
  events: readonly PersistedEvent[],
): Map<number, SupersededItem> {
  const marks = new Map<number, SupersededItem>();
  if (ranges.length === 0) return marks;

  const loaded = new Set(events.map(({ seq }) => seq));
  for (const { from, to, count, markerSeq } of ranges) {
    const key = `sup${markerSeq}`;
    const mark = { kind: 'superseded', key, fromSeq: from, newSeq: to, count } as const;
    marks.set(loaded.has(to) ? to : markerSeq, mark);
  }
  return marks;
}
