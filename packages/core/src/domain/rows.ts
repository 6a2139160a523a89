import {
  isSubagentTool,
  rowKey,
  type ActionGroupRow,
  type SubagentRow,
  type ThinkingRow,
  type TimelineRow,
} from '../timeline/rows.ts';
import type { FoldIndex } from './foldIndex.ts';
import { itemRows } from './itemRows.ts';
import { assembleRuns } from './runs.ts';
import { isSpawnTool } from './spawn.ts';
import { mergeThinkingSegment, thinkingSegment, thinkingSegmentVisible } from './thinkSeg.ts';
import type { FoldBlock } from './timelineFold.ts';
import {
  itemParent,
  type ThinkingItem,
  type TimelineItem,
  type ToolItem,
  type TurnItem,
} from './timelineItem.ts';

type ToolIndex = Pick<FoldIndex, 'toolFirst' | 'childTools'>;

/** The rows that one block of the fold shows. */
export function buildBlockRows(
  { firstSeq, items: all }: Pick<FoldBlock, 'firstSeq' | 'items'>,
  index: ToolIndex,
): TimelineRow[] {
  const turnId = String(firstSeq);
  const items = all.filter((item) => !isNestedUnderTool(item, index));
  const rows: TimelineRow[] = [];
  let turn: TurnItem | undefined;
  /** The tool calls that the next one may join. */
  let group: ActionGroupRow | undefined;

  for (let position = 0; position < items.length; position += 1) {
    const item = items[position] as TimelineItem;
    if (item.kind === 'thinking') {
      const segment = thinkingSegment(items, position);
      if (thinkingSegmentVisible(segment)) group = undefined;
      rows.push(...mergeThinkingSegment(segment.map((part) => thinkingRow(part, turnId))));
      position += segment.length - 1;
    } else if (item.kind === 'tool' && !isSubagentTool(item.tool)) {
      if (group && belongsTo(group, item)) {
        joinGroup(group, item);
      } else {
        group = actionGroup(item, turnId);
        rows.push(group);
      }
    } else {
      group = undefined;
      if (item.kind === 'turn') turn = item;
      if (item.kind === 'tool') rows.push(subagentRow(item, turnId, index));
      else rows.push(...itemRows(item, { turnId, seq: seqOf(item), turn }));
    }
  }

  return assembleRuns(groupSubagentRows(withUniqueKeys(rows)));
}

/** Whether an item belongs to an earlier tool call: then it shows inside that subagent. */
function isNestedUnderTool(item: TimelineItem, { toolFirst }: ToolIndex): boolean {
  const parent = itemParent(item);
  const parentSeq = parent === undefined ? undefined : toolFirst.get(parent);
  return parentSeq !== undefined && parentSeq < (seqOf(item) ?? Infinity);
}

function seqOf(item: TimelineItem): number | undefined {
  return 'seq' in item && typeof item.seq === 'number' ? item.seq : seqFromKey(item.key);
}

function seqFromKey(key: string): number | undefined {
  const digits = /^(?:s|tn)(\d+)$/.exec(key)?.[1];
  return digits === undefined ? undefined : Number(digits);
}

function thinkingRow(item: ThinkingItem, turnId: string): ThinkingRow {
  const { key, text, summaryOnly, durationMs, at, parent, mid: messageId = key } = item;
  return {
    key: rowKey(turnId, 'thinking', messageId),
    kind: 'thinking',
    turnId,
    seq: seqOf(item),
    parent,
    messageId,
    text,
    summaryOnly,
    durationMs,
    at,
  };
}

function subagentRow(item: ToolItem, turnId: string, { childTools }: ToolIndex): SubagentRow {
  const { tool, seq, at, endAt } = item;
  const toolCallId = tool.tool_call_id;
  return {
    key: rowKey(turnId, 'subagent', toolCallId),
    kind: 'subagent',
    turnId,
    seq,
    toolCallId,
    tool,
    stepCount: childTools.get(toolCallId) ?? 0,
    at,
    endAt,
  };
}

function actionGroup({ tool, seq, at, endAt, step }: ToolItem, turnId: string): ActionGroupRow {
  const isSpawn = isSpawnTool(tool);
  return {
    key: rowKey(turnId, 'actionGroup', tool.tool_call_id),
    kind: 'actionGroup',
    turnId,
    seq,
    stepId: isSpawn ? '' : (tool.step_id ?? ''),
    tools: [tool],
    toolTimes: { [tool.tool_call_id]: { at, endAt } },
    step: isSpawn ? undefined : step,
    spawn: isSpawn ? true : undefined,
    at,
    endAt,
  };
}

/** Sub-sessions stand together; other tool calls with those of their step. */
function belongsTo(group: ActionGroupRow, { tool }: ToolItem): boolean {
  if (group.spawn || isSpawnTool(tool)) return Boolean(group.spawn) && isSpawnTool(tool);
  return group.stepId === (tool.step_id ?? '');
}

function joinGroup(group: ActionGroupRow, { tool, at, endAt }: ToolItem): void {
  group.tools.push(tool);
  group.toolTimes[tool.tool_call_id] = { at, endAt };
  group.endAt = endAt;
}

/** Events may repeat an id within a block. The first row keeps its key. */
function withUniqueKeys(rows: readonly TimelineRow[]): TimelineRow[] {
  const repeats = new Map<string, number>();
  return rows.map((row) => {
    const count = repeats.get(row.key) ?? 0;
    repeats.set(row.key, count + 1);
    return count === 0 ? row : { ...row, key: `${row.key}~${count}` };
  });
}

/** Subagents that follow each other show as one row: the first carries the ids of all. */
function groupSubagentRows(rows: readonly TimelineRow[]): TimelineRow[] {
  return rows.map((row, position) => {
    if (row.kind !== 'subagent') return row;
    if (rows[position - 1]?.kind === 'subagent') return { ...row, grouped: true };
    const end = rows.findIndex((next, at) => at > position && next.kind !== 'subagent');
    const group = rows.slice(position, end === -1 ? undefined : end) as SubagentRow[];
    return group.length < 2 ? row : { ...row, group: group.map(({ toolCallId }) => toolCallId) };
  });
}
