import {
  isSubagentTool,
  type SubagentRow,
  type ThinkingRow,
  type TimelineRow,
} from '../../timeline/rows.ts';
import type { TimelineItem } from '../fold/timelineItem.ts';

// Subagents that follow each other show as one row, and so do thoughts of one agent: the first row
// sums up the others, which take no place.

export type GroupRow = SubagentRow | ThinkingRow;

/** Names the group that an item's row belongs to. It goes on with the next item of the same group. */
export function groupOf(item: TimelineItem | undefined): string | undefined {
  if (item?.kind === 'thinking') return `thinking ${item.parent ?? ''}`;
  return item?.kind === 'tool' && isSubagentTool(item.tool) ? 'subagent' : undefined;
}

/** Marks a row that the first of its group sums up. */
export function asMember(row: GroupRow): GroupRow {
  return row.kind === 'thinking' ? { ...row, merged: true } : { ...row, grouped: true };
}

export function isMember(row: TimelineRow | undefined): boolean {
  return (
    (row?.kind === 'thinking' && row.merged === true) ||
    (row?.kind === 'subagent' && row.grouped === true)
  );
}

/** The first of some rows of a group, with what all of them say. Each may sum up others already. */
export function sumUpGroup(rows: readonly GroupRow[]): GroupRow {
  const first = rows[0] as GroupRow;
  if (rows.length < 2) return first;
  if (first.kind === 'subagent') {
    const subagents = rows as readonly SubagentRow[];
    const group = subagents.flatMap((row) => row.group ?? [row.toolCallId]);
    return { ...first, group };
  }
  const parts = (rows as readonly ThinkingRow[]).map((row) => row.segment ?? row);
  const texts = parts.map(({ text }) => text).filter((text) => text.trim() !== '');
  return { ...first, segment: { durationMs: totalMs(parts), text: texts.join('\n') } };
}

/** Sums up each group among the rows, but for one that began before them. */
export function sumUpGroups(rows: readonly TimelineRow[]): TimelineRow[] {
  return rows.map((row, position) => {
    if (isMember(row) || !isMember(rows[position + 1])) return row;
    const end = rows.findIndex((next, at) => at > position && !isMember(next));
    return sumUpGroup(rows.slice(position, end === -1 ? undefined : end) as GroupRow[]);
  });
}

/** How rows share groups with those before and after them. */
export interface OpenGroups {
  /** What the first rows add to a group that began earlier, as one row. */
  readonly lead?: GroupRow;
  /** The first row of the group with which they end, if it began among them. */
  readonly last?: GroupRow;
}

/** `group` is that of the last item, with which the next may go on. */
export function openGroups(rows: readonly TimelineRow[], group: string | undefined): OpenGroups {
  const begin = rows.findIndex((row) => !isMember(row));
  const members = (begin === -1 ? rows : rows.slice(0, begin)) as readonly GroupRow[];
  const last = group === undefined ? undefined : rows.findLast((row) => !isMember(row));
  return {
    lead: members.length > 0 ? sumUpGroup(members) : undefined,
    last: last as GroupRow | undefined,
  };
}

export function totalMs(parts: readonly { durationMs?: number }[]): number {
  return parts.reduce((sum, { durationMs = 0 }) => sum + durationMs, 0);
}
