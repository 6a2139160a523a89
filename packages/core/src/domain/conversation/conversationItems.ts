import type { PersistedEvent } from '@qd/contracts/events.ts';
import { isAutoResumeId } from '../notices/autoResume.ts';
import {
  isInFlight,
  type ConversationState,
  type StreamEntry,
  type ThinkEntry,
} from './conversation.ts';
import { FORK_DIVIDER_ITEM } from '../fold/foldBlock.ts';
import { stripLeakedToolMarkup } from '../agent-text/leakedToolMarkup.ts';
import { TimelineFold } from '../fold/timelineFold.ts';
import {
  itemParent,
  type ApprovalItem,
  type AssistantItem,
  type LocalAnswer,
  type ThinkingItem,
  type TimelineItem,
  type ToolItem,
} from '../fold/timelineItem.ts';

/**
 * Everything that a conversation shows: its stored events, then what streams, then the messages
 * that are being sent and the head of the turn that they begin.
 */
export function deriveConversationItems(
  state: ConversationState,
  { forkLastSeq }: { forkLastSeq?: number } = {},
): TimelineItem[] {
  const { fold, nested } = storedOf(state, forkLastSeq);
  const { turnOpen, divided } = fold.carry;
  const streamed: TimelineItem[] = [
    ...(forkLastSeq && !divided ? [FORK_DIVIDER_ITEM] : []),
    ...[...state.streams.values()].flatMap((entry) => streamedAnswer(entry) ?? []),
    ...[...state.thinks.values()].map(streamedThought),
  ];
  const items = streamed.some(itemParent)
    ? nestChildItems([...fold.items(), ...streamed])
    : [...nested, ...streamed];

  const at =
    state.localTurnStart === undefined ? undefined : new Date(state.localTurnStart).toISOString();
  if (at !== undefined && turnOpen) showTurnStart(items, at);
  for (const outbox of state.outbox) {
    const { clientMsgId, text, attachments } = outbox;
    if (isAutoResumeId(clientMsgId)) continue;
    const key = `o-${clientMsgId}`;
    items.push({ kind: 'user', key, clientMsgId, text, attachments, outbox });
  }
  if (at !== undefined && !turnOpen && state.outbox.some(isInFlight)) {
    items.push({ kind: 'turn', key: 'tn-local', at, local: true });
  }
  return items;
}

/**
 * Puts what belongs to a subagent among the children of its tool call, if that stands earlier. The
 * given items stay as they are.
 */
function nestChildItems(items: readonly TimelineItem[]): TimelineItem[] {
  const parents = new Set<string>();
  for (const item of items) {
    const parent = itemParent(item);
    if (parent !== undefined) parents.add(parent);
  }
  if (parents.size === 0) return [...items];

  const hosts = new Map<string, ToolItem>();
  const top: TimelineItem[] = [];
  for (const item of items) {
    const host = hosts.get(itemParent(item) ?? '');
    let shown = item;
    if (item.kind === 'tool' && parents.has(item.tool.tool_call_id)) {
      shown = { ...item };
      hosts.set(item.tool.tool_call_id, shown);
    }
    if (host) (host.children ??= []).push(shown);
    else top.push(shown);
  }
  return top;
}

/** The requests that still wait for the user. */
export function openApprovalRows(items: readonly TimelineItem[]): ApprovalItem[] {
  return items.filter(
    (item) => item.kind === 'approval' && !item.resolved && item.local?.status !== 'conflict',
  ) as ApprovalItem[];
}

/**
 * Leaves out new permission requests until their reveal time: one that the service allows by a rule
 * of the task never flashes up. Times are epoch milliseconds.
 */
export function withoutDelayedApprovals(
  items: readonly TimelineItem[],
  revealTimes: ReadonlyMap<string, number>,
  nowMs: number,
): TimelineItem[] {
  return items.filter((item) => {
    if (item.kind !== 'approval' || item.resolved) return true;
    const { approval_id: id, kind, action } = item.approval;
    return kind !== 'permission' || Boolean(action) || (revealTimes.get(id) ?? 0) <= nowMs;
  });
}

interface Stored {
  fold: TimelineFold;
  /** The fold's items, with what belongs to subagents below their calls. */
  nested: readonly TimelineItem[];
  persisted: readonly PersistedEvent[];
  answers: ReadonlyMap<string, LocalAnswer>;
  forkLastSeq: number | undefined;
}

/**
 * What is stored of each conversation, by its first event. An answer that streams changes the
 * conversation many times a second, but none of this.
 */
const storedByFirst = new WeakMap<PersistedEvent, Stored>();

function storedOf(
  { persisted, answers }: ConversationState,
  forkLastSeq: number | undefined,
): Stored {
  const first = persisted[0];
  const known = first && storedByFirst.get(first);
  const isContinued =
    known !== undefined &&
    known.answers === answers &&
    known.forkLastSeq === forkLastSeq &&
    persisted[known.persisted.length - 1] === known.persisted.at(-1);
  if (isContinued && known.persisted.length === persisted.length) return known;

  const fold = isContinued ? known.fold : new TimelineFold({ forkLastSeq, answers });
  fold.append(isContinued ? persisted.slice(known.persisted.length) : persisted);
  const nested = nestChildItems(fold.items());
  const stored = { fold, nested, persisted, answers, forkLastSeq };
  if (first) storedByFirst.set(first, stored);
  return stored;
}

/** The head of the running turn tells when the user sent, not when the service began. */
function showTurnStart(items: TimelineItem[], at: string): void {
  const position = items.findLastIndex(({ kind }) => kind === 'turn');
  const turn = items[position];
  if (turn?.kind === 'turn') items[position] = { ...turn, at };
}

function streamedAnswer({ key, role, text, parent }: StreamEntry): AssistantItem | undefined {
  if (role !== 'assistant') return undefined;
  const shown = stripLeakedToolMarkup(text, { streaming: true });
  if (shown === '') return undefined;
  return { kind: 'assistant', key: `e-${key}`, mid: key, text: shown, streaming: true, parent };
}

function streamedThought(entry: ThinkEntry): ThinkingItem {
  const { key, text, ended, durationMs, startedAt, summaryOnly, parent } = entry;
  return {
    kind: 'thinking',
    key: `e-th-${key}`,
    mid: key,
    text,
    streaming: !ended,
    durationMs,
    startedAt,
    summaryOnly: summaryOnly ? true : undefined,
    parent,
  };
}
