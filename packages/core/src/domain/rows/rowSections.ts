import type { ToolPayload } from '@qd/contracts/events.ts';
import { byKey, deepEqual, keepEqual, sameElements } from '../../deepEqual.ts';
import { isSubagentTool, type TimelineRow } from '../../timeline/rows.ts';
import { groupOf, openGroups, sumUpGroup, type GroupRow, type OpenGroups } from './rowGroups.ts';
import { belongsTogether, buildRows, isNestedUnderTool, type RowIndex } from './rows.ts';
import { gatherRuns, runHead, type OpenRun, type RunPart, type RunRows } from './runs.ts';
import { isSpawnTool } from '../subagents/spawn.ts';
import { isThoughtShown } from './thinkSeg.ts';
import type { FoldBlock } from '../fold/timelineFold.ts';
import type { TimelineItem, TurnItem } from '../fold/timelineItem.ts';

// A turn's rows, block by block, so that an event costs the same in a long turn as in a short one:
//
//   items of a block ──▶ rows ──▶ heads and groups, which sum up rows of later blocks too
//         └── the last ones, whose rows may still change ──▶ next block

type ItemBlock = Pick<FoldBlock, 'firstSeq' | 'turnSeq' | 'items'>;

/** The rows of one block. */
export interface RowSection extends OpenGroups {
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
  /** The group that the next item may go on with. */
  readonly group?: string;
  readonly run?: OpenRun;
}

const TURN_START: RowCarry = { items: [] };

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
      section.carryIn.group === carryIn.group &&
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
    group: carryIn.group,
  };
  const own = buildRows(items.slice(0, end), start, index);
  const runs = gatherRuns(own, carryIn.run);
  const group = end === 0 ? carryIn.group : groupOf(items[end - 1]);
  const carryOut = { items: items.slice(end), group, run: runs.open };
  return { ...place, ...openGroups(own, group), carryOut, own, runs, rows: runs.rows };
}

/** The last place where later items change no row of those before it, 0 without any. */
function lastSeam(items: readonly TimelineItem[]): number {
  // Steps that arrive after the result go before the closing answer.
  const result = items.findIndex(({ kind }) => kind === 'result');
  const end = result === -1 ? items.length - 1 : result;
  let seam = 0;
  /** The tool call that later ones may join. */
  let open: ToolPayload | undefined;

  for (let position = 0; position <= end; position += 1) {
    const item = items[position] as TimelineItem;
    const before = items[position - 1];
    const isAction = item.kind === 'tool' && !isSubagentTool(item.tool);
    if (isAction) {
      if (open && !belongsTogether(open, item.tool)) open = undefined;
    } else if (item.kind !== 'thinking') {
      open = undefined;
    } else if (open && groupOf(item) !== groupOf(before) && isThoughtShown(items, position)) {
      // Thoughts that are not shown don't part the tool calls around them.
      open = undefined;
    }
    // Only behind a step: an answer becomes part of the run's process when one follows.
    if (!open && before && isStep(before)) seam = position;
    if (isAction) open ??= item.tool;
  }
  return seam;
}

function isStep(item: TimelineItem): boolean {
  if (item.kind === 'tool') return !isSpawnTool(item.tool);
  return item.kind === 'thinking' || item.kind === 'plan';
}

/**
 * Completes the rows that sum up what follows them, also in later sections: heads of runs, and the
 * first of each group. Returns what `updateSections` returns.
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
  let members: GroupRow[] = [];
  for (let at = sections.length - 1; at >= Math.max(0, start); at -= 1) {
    const section = sections[at] as RowSection;
    const { runs, lead, last } = section;
    const sum = last && sumUpGroup([last, ...members.toReversed()]);
    if (last) members = [];
    if (lead) members.push(lead);

    const isKnown = at < changedAt || reused.has(section);
    const shown = last && section.rows.findLast(({ key }) => key === last.key);
    if (isKnown && runs.heads.length === 0 && deepEqual(sum, shown)) {
      // As most of a long turn, it sums up nothing that has changed.
      if (runs.lead) parts.push(runs.lead);
      continue;
    }
    const sums = new Map<TimelineRow, TimelineRow>();
    if (last && sum) sums.set(last, sum);
    for (const { place, part } of runs.heads.toReversed()) {
      sums.set(place, runHead([part, ...parts.toReversed()]));
      parts = [];
    }
    if (runs.lead) parts.push(runs.lead);

    const rows = keepEqual(
      runs.rows.map((row) => sums.get(row) ?? row),
      isKnown ? byKey(section.rows) : gone,
    );
    if (!sameElements(rows, section.rows)) {
      sections[at] = { ...section, rows };
      if (at < changedAt) first = at;
    }
  }
  const hasSameEnd = sameElements(rowsOf(before), rowsOf(sections.slice(changedAt)));
  return hasSameEnd ? first : Math.min(first, changedAt);
}
