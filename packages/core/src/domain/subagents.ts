import { deepEqual, sameElements } from '../deepEqual.ts';
import { lookUp } from '../lookUp.ts';
import { isSubagentTool } from '../timeline/rows.ts';
import { subagentStatus } from '../timeline/subagents.ts';
import { buildSubagentView, SUBTASK_MSG, type SubagentView } from './subagentView.ts';
import type { FoldBlock } from './timelineFold.ts';
import { itemParent, type ToolItem } from './timelineItem.ts';

/** A session's top-level subagents, in the order in which they appeared. */
export interface SubagentsState {
  readonly ids: readonly string[];
  /** By tool call id. */
  readonly byId: Readonly<Record<string, SubagentView>>;
}

export const EMPTY_SUBAGENTS: SubagentsState = { ids: [], byId: {} };

/** What one block of the timeline holds of subagents. */
interface Section {
  block: FoldBlock;
  tops: readonly Call[];
  /** Tool call → the calls directly below it. */
  kids: ReadonlyMap<string, readonly Call[]>;
}

interface Call {
  item: ToolItem;
  /** Among the block's items. */
  position: number;
}

interface KnownView {
  item: ToolItem;
  order: number;
  view: SubagentView;
}

/** Longer chains of parents are taken for a circle. */
const MAX_DEPTH = 1000;

/**
 * Keeps the views of a session's subagents up to date with the blocks of its timeline. A view is
 * computed again only when a block changed that holds the subagent or a call below it.
 */
export class SubagentViews {
  private state: SubagentsState;
  private readonly sections: Section[] = [];
  private known = new Map<string, KnownView>();
  /** Tool call → the one above it, none for a top-level subagent. */
  private readonly parents = new Map<string, string | undefined>();

  /** `initial` is what the store holds of the session: its views stay while they are right. */
  constructor(initial: SubagentsState = EMPTY_SUBAGENTS) {
    this.state = initial;
  }

  /** The same object until an `update` returns true. */
  get result(): SubagentsState {
    return this.state;
  }

  /** Takes in the fold's blocks as they are now. Returns whether the result changed. */
  update(blocks: readonly FoldBlock[]): boolean {
    const stale = this.topsOf(this.takeIn(blocks));
    // Before the first update the store may hold subagents that the blocks don't have.
    if (stale.size === 0 && this.known.size === this.state.ids.length) return false;

    const sections = this.sections.filter(({ tops, kids }) => tops.length > 0 || kids.size > 0);
    const nest = createNesting(sections);
    const known = new Map<string, KnownView>();
    for (const [at, { tops }] of sections.entries()) {
      for (const top of tops) {
        const { item } = top;
        const id = item.tool.tool_call_id;
        if (known.has(id)) continue;
        const order = known.size + 1;
        const before = stale.has(id) ? undefined : this.known.get(id);
        const isCurrent = before?.item === item && before.order === order;
        known.set(
          id,
          isCurrent ? before : { item, order, view: this.viewOf(nest, top, at, order) },
        );
      }
    }
    this.known = known;
    return this.adopt(known);
  }

  /** Follows the list of blocks. Returns what came and what went. */
  private takeIn(blocks: readonly FoldBlock[]): Section[] {
    let kept = 0;
    while (kept < blocks.length && this.sections[kept]?.block === blocks[kept]) kept += 1;

    const gone = new Map(this.sections.splice(kept).map((section) => [section.block, section]));
    const added: Section[] = [];
    for (const block of blocks.slice(kept)) {
      const known = gone.get(block);
      const section = known ?? indexSubagentBlock(block);
      if (known) gone.delete(block);
      else added.push(section);
      this.sections.push(section);
    }

    for (const { tops, kids } of added) {
      for (const { item } of tops) this.parents.set(item.tool.tool_call_id, undefined);
      for (const [parent, calls] of kids) {
        for (const { item } of calls) this.parents.set(item.tool.tool_call_id, parent);
      }
    }
    return [...gone.values(), ...added];
  }

  /** The top-level subagents that sections hold, or hold something of. */
  private topsOf(sections: readonly Section[]): Set<string> {
    const ids = new Set<string>();
    for (const { tops, kids } of sections) {
      for (const { item } of tops) ids.add(item.tool.tool_call_id);
      for (const parent of kids.keys()) ids.add(this.topOf(parent));
    }
    return ids;
  }

  private topOf(id: string): string {
    let top = id;
    for (let depth = 0; depth < MAX_DEPTH; depth += 1) {
      const parent = this.parents.get(top);
      if (parent === undefined) break;
      top = parent;
    }
    return top;
  }

  private viewOf(nest: Nesting, call: Call, at: number, order: number): SubagentView {
    const id = call.item.tool.tool_call_id;
    const before = lookUp(this.state.byId, id);
    try {
      const view = buildSubagentView(nest(call, at), order);
      return before && deepEqual(view, before) ? before : view;
    } catch {
      // A subagent that the service described in an unknown way must not take the others with it.
      return before ?? minimalView(call.item, order);
    }
  }

  private adopt(known: ReadonlyMap<string, KnownView>): boolean {
    const { ids: idsBefore, byId: before } = this.state;
    const ids = [...known.keys()];
    const hasSameIds = sameElements(ids, idsBefore);
    const byId = Object.fromEntries([...known].map(([id, { view }]) => [id, view]));
    if (hasSameIds && ids.every((id) => byId[id] === before[id])) return false;
    this.state = { ids: hasSameIds ? idsBefore : ids, byId };
    return true;
  }
}

function indexSubagentBlock(block: FoldBlock): Section {
  const calls = block.items.flatMap((item, position) =>
    item.kind === 'tool' ? { item, position } : [],
  );
  const byParent = Map.groupBy(calls, ({ item }) => itemParent(item));
  const tops = byParent.get(undefined)?.filter(({ item }) => isSubagentTool(item.tool)) ?? [];
  byParent.delete(undefined);
  return { block, tops, kids: byParent as Map<string, Call[]> };
}

type Nesting = (call: Call, at: number) => ToolItem;

/** Gives a call that stands in section `at` the calls below it, at all depths. */
function createNesting(sections: readonly Section[]): Nesting {
  const hosts = new Set(sections.flatMap(({ kids }) => [...kids.keys()]));

  function nest({ item, position }: Call, at: number, seen: Set<string>): ToolItem {
    const id = item.tool.tool_call_id;
    if (!hosts.has(id) || seen.has(id)) return item;
    seen.add(id);

    const children: ToolItem[] = [];
    for (let section = at; section < sections.length; section += 1) {
      for (const kid of sections[section]?.kids.get(id) ?? []) {
        const isAfter = section > at || kid.position > position;
        if (isAfter) children.push(nest(kid, section, seen));
      }
    }
    return children.length > 0 ? { ...item, children } : item;
  }

  return (call, at) => nest(call, at, new Set());
}

function minimalView({ tool }: ToolItem, order: number): SubagentView {
  return {
    id: tool.tool_call_id,
    order,
    task: SUBTASK_MSG.zh,
    taskMsg: SUBTASK_MSG,
    brief: '',
    model: '',
    status: subagentStatus(tool),
    background: false,
    steps: [],
    files: [],
  };
}
