import type { PersistedEvent } from '@qd/contracts/events.ts';
import { isAutoResumeId } from './autoResume.ts';
import {
  isInFlight,
  type ConversationState,
  type StreamEntry,
  type ThinkEntry,
} from './conversation.ts';
import { FORK_DIVIDER_ITEM } from './foldBlock.ts';
import { stripLeakedToolMarkup } from './leakedToolMarkup.ts';
import { TimelineFold } from './timelineFold.ts';
import {
  itemParent,
  type ApprovalItem,
  type AssistantItem,
  type LocalAnswer,
  type ThinkingItem,
  type TimelineItem,
  type ToolItem,
} from './timelineItem.ts';

/**
 * Everything that a conversation shows: its stored events, then what streams, then the messages
 * that are being sent and the head of the turn that they begin.
 */
export function deriveConversationItems(
  state: ConversationState,
  { forkLastSeq }: { forkLastSeq?: number } = {},
): TimelineItem[] {
  const fold = foldOf(state, forkLastSeq);
  const { turnOpen, divided } = fold.carry;
  const at =
    state.localTurnStart === undefined ? undefined : new Date(state.localTurnStart).toISOString();

  const stored = [...fold.items()];
  if (at !== undefined && turnOpen) showTurnStart(stored, fold, at);
  if (forkLastSeq && !divided) stored.push(FORK_DIVIDER_ITEM);

  const items = nestChildItems([
    ...stored,
    ...[...state.streams.values()].flatMap((entry) => streamedAnswer(entry) ?? []),
    ...[...state.thinks.values()].map(streamedThought),
  ]);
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
export function nestChildItems(items: readonly TimelineItem[]): TimelineItem[] {
  const parents = new Set(items.map(itemParent));
  const hosts = new Map<string | undefined, ToolItem>();
  const top: TimelineItem[] = [];
  for (const item of items) {
    const host = hosts.get(itemParent(item));
    const id = item.kind === 'tool' ? item.tool.tool_call_id : undefined;
    const isHost = item.kind === 'tool' && parents.has(id) && !hosts.has(id);
    const shown = isHost ? { ...item } : item;
    if (isHost) hosts.set(id, shown as ToolItem);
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

interface KnownFold {
  fold: TimelineFold;
  persisted: readonly PersistedEvent[];
  answers: ReadonlyMap<string, LocalAnswer>;
  forkLastSeq: number | undefined;
}

/**
 * The latest fold of each conversation, by its first event. An answer that streams changes the
 * conversation many times a second, but nothing that is stored.
 */
const knownFolds = new WeakMap<PersistedEvent, KnownFold>();

function foldOf(
  { persisted, answers }: ConversationState,
  forkLastSeq: number | undefined,
): TimelineFold {
  const first = persisted[0];
  if (!first) return new TimelineFold({ forkLastSeq, answers });

  const known = knownFolds.get(first);
  const isContinued =
    known !== undefined &&
    known.answers === answers &&
    known.forkLastSeq === forkLastSeq &&
    persisted[known.persisted.length - 1] === known.persisted.at(-1);
  const fold = isContinued ? known.fold : new TimelineFold({ forkLastSeq, answers });
  fold.append(isContinued ? persisted.slice(known.persisted.length) : persisted);
  knownFolds.set(first, { fold, persisted, answers, forkLastSeq });
  return fold;
}

/** The head of the running turn tells when the user sent, not when the service began. */
function showTurnStart(items: TimelineItem[], { blocks }: TimelineFold, at: string): void {
  const last = blocks.at(-1);
  if (!last || last.turnIdx === -1) return;
  const position = items.length - last.items.length + last.turnIdx;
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
