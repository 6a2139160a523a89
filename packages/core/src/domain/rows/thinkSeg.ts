import type { TimelineRow } from '../../timeline/rows.ts';
import type { ThinkingItem, TimelineItem } from '../fold/timelineItem.ts';
import { isMember, totalMs } from './rowGroups.ts';

/** Thinking shorter than this is not shown and does not part the tool calls around it. */
export const THINKING_MIN_MS = 3000;

/** Whether the thoughts of one agent that follow each other from `start` on are shown. */
export function isThoughtShown(items: readonly TimelineItem[], start: number): boolean {
  const segment: ThinkingItem[] = [];
  for (let position = start; position < items.length; position += 1) {
    const item = items[position];
    if (item?.kind !== 'thinking' || item.parent !== (segment[0] ?? item).parent) break;
    segment.push(item);
  }
  return totalMs(segment) >= THINKING_MIN_MS && segment.some(({ text }) => text.trim() !== '');
}

/** The rows end with a thought that shows, and that takes in the next one as soon as it is stored. */
export function endsWithThought(rows: readonly TimelineRow[]): boolean {
  const first = rows.findLast((row) => !isMember(row));
  if (first?.kind !== 'thinking' || first.parent) return false;
  const { text, durationMs = 0 } = first.segment ?? first;
  return durationMs >= THINKING_MIN_MS && text.trim() !== '';
}
