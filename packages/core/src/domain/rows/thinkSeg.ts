import type { ThinkingRow, TimelineRow } from '../../timeline/rows.ts';
import type { ThinkingItem, TimelineItem } from '../fold/timelineItem.ts';

/** Thinking shorter than this is not shown and does not part the tool calls around it. */
export const THINKING_MIN_MS = 3000;

/** The thoughts of one agent that follow each other from `start` on. */
export function thinkingSegment(items: readonly TimelineItem[], start: number): ThinkingItem[] {
  const segment: ThinkingItem[] = [];
  for (let position = start; position < items.length; position += 1) {
    const item = items[position];
    if (item?.kind !== 'thinking' || item.parent !== (segment[0] ?? item).parent) break;
    segment.push(item);
  }
  return segment;
}

export function thinkingSegmentVisible(segment: readonly ThinkingItem[]): boolean {
  return totalMs(segment) >= THINKING_MIN_MS && segment.some(({ text }) => text.trim() !== '');
}

/** Makes one thought of a segment's rows: the first shows the text and time of all. */
export function mergeThinkingSegment(rows: readonly ThinkingRow[]): ThinkingRow[] {
  if (rows.length < 2) return [...rows];
  const texts = rows.map(({ text }) => text).filter((text) => text.trim() !== '');
  const segment = { durationMs: totalMs(rows), text: texts.join('\n') };
  return rows.map((row, position) =>
    position === 0 ? { ...row, segment } : { ...row, merged: true },
  );
}

/** The rows end with a thought that shows, and that takes in the next one as soon as it is stored. */
export function endsWithThought(rows: readonly TimelineRow[]): boolean {
  const first = rows.findLast((row) => !(row.kind === 'thinking' && row.merged));
  if (first?.kind !== 'thinking' || first.parent) return false;
  const { text, durationMs = 0 } = first.segment ?? first;
  return durationMs >= THINKING_MIN_MS && text.trim() !== '';
}

function totalMs(parts: readonly { durationMs?: number }[]): number {
  return parts.reduce((sum, { durationMs = 0 }) => sum + durationMs, 0);
}
