import { byKey, deepEqual, keepEqual, sameElements } from '../../deepEqual.ts';
import { isSubagentTool, type SubagentRow, type TimelineRow } from '../../timeline/rows.ts';
import { belongsTogether, buildRows, isNestedUnderTool, withGroup, type RowIndex } from './rows.ts';
import { gatherRuns, runHead, type OpenRun, type RunPart, type RunRows } from './runs.ts';
import { isSpawnTool } from '../subagents/spawn.ts';
import { thinkingSegment, thinkingSegmentVisible } from './thinkSeg.ts';
import type { FoldBlock } from '../fold/timelineFold.ts';
import type { TimelineItem, TurnItem } from '../fold/timelineItem.ts';

// A turn's rows, block by block, so that an event costs the same in a long turn as in a short one:
//
//   items of a block ──▶ rows ──▶ heads and groups, which sum up rows of later blocks too
//         └── the last ones, whose rows may still change ──▶ next block

type ItemBlock = Pick<FoldBlock, 'firstSeq' | 'turnSeq' | 'items'>;

/** The rows of one block. */
export interface RowSection {
  readonly block: ItemBlock;
  /** No other block of its turn follows. */
  readonly isLast: boolean;
  readonly carryIn: RowCarry;
  readonly carryOut: RowCarry;
  readonly own: readonly TimelineRow[];
  /** Its own rows with the heads of runs, as far as this block knows them. */
  readonly runs: RunRows;
  readonly rows: readonly TimelineRow[];
}

/** What one section hands the next of its turn. */
interface RowCarry {
  /** The last items, while later ones may change their rows. */
  readonly items: readonly TimelineItem[];
  readonly isAfterSubagent: boolean;
  readonly run?: OpenRun;
}

const TURN_START: RowCarry = { items: [], isAfterSubagent: false };

/**
 * Brings sections up to date with their blocks, which are the same as before up to `changedAt`.
 * Returns the position of the first section with other rows than before, Infinity without any. Each row
 * that is equal stays the same object.
 */
export function updateSections(
  sections: RowSection[],
  blocks: readonly ItemBlock[],
  changedAt: number,
  index: RowIndex,
): number {
  const before = sections.splice(changedAt);
  const known = new Map(before.map((section) => [section.block, section]));
  for (const [position, block] of blocks.slice(changedAt).entries()) {
    const isLast = blocks[changedAt + position + 1]?.turnSeq !== block.turnSeq;
    const carryIn = beginsTurn(block) ? TURN_START : (sections.at(-1)?.carryOut ?? TURN_START);
    const section = known.get(block);
    const hasSameRows =
      section?.isLast === isLast &&
      section.carryIn.isAfterSubagent === carryIn.isAfterSubagent &&
      sameElements(section.carryIn.items, carryIn.items);
    if (hasSameRows) {
      sections.push(withRun(section, carryIn));
    } else {
      const first = beginsTurn(block) ? block : sections.findLast(isFirst)?.block;
      const turn = first?.items.find((item) => item.kind === 'turn');
      sections.push(buildSection({ block, isLast, carryIn }, turn, index));
    }
  }
  return sumUp(sections, changedAt, before);
}

export function rowsOf(sections: readonly RowSection[]): TimelineRow[] {
  return new Array<TimelineRow>().concat(...sections.map(({ rows }) => rows));
}

function beginsTurn({ firstSeq, turnSeq }: ItemBlock): boolean {
  return firstSeq === turnSeq;
}

function isFirst({ block }: RowSection): boolean {
  return beginsTurn(block);
}

function withRun(section: RowSection, carryIn: RowCarry): RowSection {
  if (deepEqual(section.carryIn.run, carryIn.run)) return section;
  const runs = gatherRuns(section.own, carryIn.run);
  return { ...section, carryIn, carryOut: { ...section.carryOut, run: runs.open }, runs };
}

function buildSection(
  place: Pick<RowSection, 'block' | 'isLast' | 'carryIn'>,
  turn: TurnItem | undefined,
  index: RowIndex,
): RowSection {
  const { block, isLast, carryIn } = place;
  const top = block.items.filter((item) => !isNestedUnderTool(item, index));
  const items = [...carryIn.items, ...top];
  const end = isLast ? items.length : lastSeam(items);
  const start = {
    turnId: String(block.turnSeq),
    turn: turn && items.includes(turn) ? undefined : turn,
    isAfterSubagent: carryIn.isAfterSubagent,
  };
  const own = buildRows(items.slice(0, end), start, index);
  const runs = gatherRuns(own, carryIn.run);
  const carryOut = {
    items: items.slice(end),
    isAfterSubagent: own.length === 0 ? start.isAfterSubagent : own.at(-1)?.kind === 'subagent',
    run: runs.open,
  };
  return { ...place, carryOut, own, runs, rows: runs.rows };
}

/** The last place where later items change no row of those before it, 0 without any. */
function lastSeam(items: readonly TimelineItem[]): number {
  // Steps that arrive after the result go before the closing answer.
  const result = items.findIndex(({ kind }) => kind === 'result');
  let seam = result === -1 ? items.length - 1 : result;
  while (seam > 0 && !isSeam(items, seam)) seam -= 1;
  return Math.max(0, seam);
}

function isSeam(items: readonly TimelineItem[], position: number): boolean {
  const before = items[position - 1] as TimelineItem;
  const item = items[position] as TimelineItem;
  const isAction = item.kind === 'tool' && !isSubagentTool(item.tool);
  // Only behind a step: an answer becomes part of the run's process when one follows.
  if (before.kind === 'thinking') return item.kind !== 'thinking' && !isAction;
  if (before.kind !== 'tool' || isSpawnTool(before.tool)) return false;
  if (isSubagentTool(before.tool)) return true;
  // Thoughts that are not shown don't part the tool calls around them.
  if (item.kind === 'thinking') return thinkingSegmentVisible(thinkingSegment(items, position));
  return !isAction || !belongsTogether(before.tool, item.tool);
}

/**
 * Completes the rows that sum up what follows them, also in later sections: heads of runs, and the
 * first of several subagents. Returns what `updateSections` returns.
 */
function sumUp(sections: RowSection[], changedAt: number, before: readonly RowSection[]): number {
  const known = new Set(before);
  const reused = new Set(sections.slice(changedAt).filter((section) => known.has(section)));
  const gone = byKey(rowsOf(before.filter((section) => !reused.has(section))));
  let first = Infinity;
  // Neither a run nor a group goes on from before it.
  const start = sections.findLastIndex(
    (section, at) => at < changedAt && (section.runs.heads.length > 0 || isFirst(section)),
  );

  // From the back: what belongs to a head or a group, the last part first.
  let parts: RunPart[] = [];
  let subagents: (readonly TimelineRow[])[] = [];
  for (let at = sections.length - 1; at >= Math.max(0, start); at -= 1) {
    const section = sections[at] as RowSection;
    const { own, runs, carryIn } = section;
    const isKnown = at < changedAt || reused.has(section);
    const hasSubagentAtEdge = carryIn.isAfterSubagent || own.at(-1)?.kind === 'subagent';
    if (isKnown && runs.heads.length === 0 && !hasSubagentAtEdge) {
      // As most of a long turn, it sums up nothing itself.
      if (runs.lead) parts.push(runs.lead);
      subagents = [];
      continue;
    }
    const sums = new Map<TimelineRow, TimelineRow>();

    for (const { place, part } of runs.heads.toReversed()) {
      sums.set(place, runHead([part, ...parts.toReversed()]));
      parts = [];
    }
    if (runs.lead) parts.push(runs.lead);

    const lastOther = own.findLastIndex(({ kind }) => kind !== 'subagent');
    subagents.push(own.slice(lastOther + 1));
    if (lastOther !== -1 || !carryIn.isAfterSubagent) {
      const group = new Array<TimelineRow>().concat(...subagents.toReversed()) as SubagentRow[];
      if (group[0]) sums.set(group[0], withGroup(group));
      const firstOther = own.findIndex(({ kind }) => kind !== 'subagent');
      subagents = carryIn.isAfterSubagent ? [own.slice(0, firstOther)] : [];
    }

    if (!isKnown || sums.size > 0) {
      const rows = keepEqual(
        runs.rows.map((row) => sums.get(row) ?? row),
        isKnown ? byKey(section.rows) : gone,
      );
      if (!sameElements(rows, section.rows)) {
        sections[at] = { ...section, rows };
        if (at < changedAt) first = at;
      }
    }
  }
  const hasSameEnd = sameElements(rowsOf(before), rowsOf(sections.slice(changedAt)));
  return hasSameEnd ? first : Math.min(first, changedAt);
}
