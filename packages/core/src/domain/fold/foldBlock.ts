import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { PersistedEvent, ToolPayload } from '@qd/contracts/events.ts';
import { parseQuestionAnswers, type QuestionAnswer } from '../notices/approvalRecord.ts';
import { isAutoResumeMessage } from '../notices/autoResume.ts';
import { addNotice, type BlockDraft, type FoldContext } from './blockDraft.ts';
import type { FoldCarry } from './foldCarry.ts';
import { addStatus } from './foldStatus.ts';
import { FORK_DIVIDER_MSG, FORK_DIVIDER_SUB_MSG } from '../notices/fork.ts';
import { stripLeakedToolMarkup } from '../agent-text/leakedToolMarkup.ts';
import {
  errorEventNotice,
  imageAttachments,
  RUNNER_UPGRADING_CODE,
  upgradingNotice,
} from '../notices/notices.ts';
import { planGateStatus } from '../notices/planGate.ts';
import { readApproval } from '../events/agentWords.ts';
import type {
  ErrorPayload,
  MessagePayload,
  PlanPayload,
  SessionEvent,
  ThinkingPayload,
} from '../events/sessionEvent.ts';
import { timerTriggeredText } from '../timers/sessionTimers.ts';
import { isSpawnNoteId, parseSpawnNote } from '../subagents/spawn.ts';
import type { DividerItem, TimelineItem, UserItem } from './timelineItem.ts';

/** An approval resolved this soon after it was asked was allowed by a rule, not by the user. */
export const AUTO_ALLOW_WINDOW_MS = 600;

/** Shown where a forked session goes on by itself. */
export const FORK_DIVIDER_ITEM: DividerItem = {
  kind: 'divider',
  key: 'fork-divider',
  text: FORK_DIVIDER_MSG.zh,
  msg: FORK_DIVIDER_MSG,
  sub: FORK_DIVIDER_SUB_MSG.zh,
  subMsg: FORK_DIVIDER_SUB_MSG,
};

export interface FoldedBlock {
  items: readonly TimelineItem[];
  carry: Readonly<FoldCarry>;
}

/** Turns the events of one block into items. */
export function foldBlock(
  events: readonly PersistedEvent[],
  carryIn: Readonly<FoldCarry>,
  context: FoldContext,
): FoldedBlock {
  const draft: BlockDraft = {
    context,
    items: [],
    carry: {
      ...carryIn,
      turnText: [...carryIn.turnText],
      turnFiles: new Set(carryIn.turnFiles),
    },
  };
  for (const event of events as readonly SessionEvent[]) {
    addForkDivider(draft, event.seq);
    const replaced = context.foldAt.get(event.seq);
    if (replaced) draft.items.push(replaced);
    addEvent(draft, event);
  }
  return { items: draft.items, carry: draft.carry };
}

function addForkDivider({ context, items, carry }: BlockDraft, seq: number): void {
  if (carry.divided || !context.forkLastSeq || seq <= context.forkLastSeq) return;
  items.push(FORK_DIVIDER_ITEM);
  carry.divided = true;
}

function addEvent(draft: BlockDraft, event: SessionEvent): void {
  if (!event.payload) return;
  if (event.type !== 'status') draft.carry.failureShown = false;
  switch (event.type) {
    case 'message':
      addMessage(draft, event, event.payload);
      break;
    case 'thinking':
      addThinking(draft, event, event.payload);
      break;
    case 'tool':
      addTool(draft, event, event.payload);
      break;
    case 'plan':
      addPlan(draft, event, event.payload);
      break;
    case 'approval':
      addApproval(draft, event, readApproval(event.payload));
      break;
    case 'status':
      addStatus(draft, event, event.payload);
      break;
    case 'error':
      addError(draft, event.seq, event.payload);
      break;
    case 'step':
      break;
  }
}

function addMessage(draft: BlockDraft, event: SessionEvent, message: MessagePayload): void {
  switch (message.role) {
    case 'user':
      if (!isAutoResumeMessage(message)) addUserMessage(draft, event, message);
      break;
    case 'assistant':
      addAnswer(draft, event.seq, message);
      break;
    default:
      addNotice(draft, event.seq, { tone: 'info', text: message.text ?? '' });
  }
}

function addUserMessage(
  { context, items, carry }: BlockDraft,
  event: SessionEvent,
  message: MessagePayload,
): void {
  const { seq, created_at: at } = event;
  // What stops now is the answer to this message, even if that hasn't begun.
  carry.turnEnded = false;
  const text = message.text ?? '';
  items.push({
    kind: 'user',
    key: `s${seq}`,
    seq,
    at,
    clientMsgId: message.clientMsgId || undefined,
    text,
    attachments: message.attachments?.length ? message.attachments : undefined,
    edited: event.edited_from_seq ? true : undefined,
    ...sentForUser(message, text),
  });

  const clientMsgId = message.clientMsgId || event.clientMsgId;
  if (!clientMsgId || context.index.planGate.msgs.get(clientMsgId) !== seq) return;
  const gate = planGateStatus(context.index.planGate, clientMsgId);
  if (gate) items.push({ kind: 'plangate', key: `pg-${seq}`, seq, clientMsgId, at, ...gate });
}

/** Marks a message that a timer or a sub-session sent in the user's name. */
function sentForUser(message: MessagePayload, text: string): Partial<UserItem> {
  if (isSpawnNoteId(message.clientMsgId)) {
    return { autoResume: true, spawnNote: parseSpawnNote(text, message.clientMsgId) };
  }
  if (message.trigger !== 'timer') return {};
  const noteMsg = timerTriggeredText(message.timer?.name);
  return { autoResume: true, noteMsg, noteLabel: noteMsg.zh, noteIcon: 'sched' };
}

function addAnswer({ items, carry }: BlockDraft, seq: number, message: MessagePayload): void {
  const media = imageAttachments(message.attachments);
  const text = stripLeakedToolMarkup(message.text ?? '');
  if (text === '' && message.text && !media) return;

  const parent = message.parent_tool_use_id || undefined;
  if (text !== '' && !parent) carry.turnText.push(text);
  const mid = message.message_id || undefined;
  items.push({ kind: 'assistant', key: `s${seq}`, seq, mid, text, parent, media });
}

function addThinking({ items }: BlockDraft, event: SessionEvent, thinking: ThinkingPayload): void {
  items.push({
    kind: 'thinking',
    key: `s${event.seq}`,
    mid: thinking.message_id || undefined,
    at: event.created_at,
    text: thinking.text ?? '',
    summaryOnly: thinking.summary_only ? true : undefined,
    durationMs: thinking.duration_ms,
    parent: thinking.parent_tool_use_id || undefined,
  });
}

function addTool(
  { context: { index }, items, carry }: BlockDraft,
  event: SessionEvent,
  payload: ToolPayload,
): void {
  const id = payload.tool_call_id;
  const latest = index.toolLatest.get(id);
  if (!latest || index.planTools.has(id)) return;

  if (payload.path) carry.turnFiles.add(payload.path);
  if (event.seq !== index.toolFirst.get(id)) return;
  const { tool, endAt } = latest;
  const step = tool.step_id ? index.steps.get(tool.step_id) : undefined;
  items.push({
    kind: 'tool',
    key: `t-${id}`,
    tool,
    seq: event.seq,
    at: event.created_at,
    endAt,
    step,
    stepCount: index.childTools.get(id),
  });
}

function addPlan(
  { context: { index }, items }: BlockDraft,
  event: SessionEvent,
  payload: PlanPayload,
): void {
  const planId = payload.plan_id;
  if (!planId || event.seq !== index.planAnchor.get(planId)?.seq) return;
  const latest = index.planLatest.get(planId);
  items.push({
    kind: 'plan',
    key: `p-${planId}`,
    seq: event.seq,
    planId,
    items: latest?.items ?? [],
    explanation: latest?.explanation || undefined,
    at: event.created_at,
    parent: payload.parent_tool_use_id || undefined,
  });
}

function addApproval(
  { context, items }: BlockDraft,
  event: SessionEvent,
  approval: ApprovalPayload,
): void {
  const { index, answers } = context;
  const id = approval.approval_id;
  if (event.seq !== index.approvalFirst.get(id)) return;

  const local = answers.get(id);
  const resolvedAtMs = index.resolvedInfo.get(id)?.at ?? Number.NaN;
  items.push({
    kind: 'approval',
    key: `a-${id}`,
    approval,
    resolved: index.resolved.has(id) || local?.status === 'done',
    at: event.created_at,
    resolvedAt: Number.isNaN(resolvedAtMs) ? undefined : new Date(resolvedAtMs).toISOString(),
    local,
    decision: index.decisions.get(id),
    scope: index.scopes.get(id),
    answeredBy: index.answeredBy.get(id),
    auto: !local && wasAllowedByRule(context, event, approval) ? true : undefined,
    answers: questionAnswers(context, approval),
  });
}

function wasAllowedByRule(
  { index }: FoldContext,
  event: SessionEvent,
  { approval_id: id, action }: ApprovalPayload,
): boolean {
  if (index.decisions.get(id) !== 'allow') return false;
  const answeredBy = index.answeredBy.get(id);
  if (answeredBy) return answeredBy === 'runner';

  // Without a name it was the rule when one stood already, or when the answer came faster than
  // anybody reads.
  const resolved = index.resolvedInfo.get(id);
  if (!resolved || action || index.scopes.get(id) !== 'session') return false;
  const isQuick = resolved.at - Date.parse(event.created_at) <= AUTO_ALLOW_WINDOW_MS;
  return isQuick || resolved.seq > index.firstSessionResolvedSeq;
}

function questionAnswers(
  { index }: FoldContext,
  approval: ApprovalPayload,
): readonly QuestionAnswer[] | undefined {
  if (approval.kind !== 'question' || !approval.tool_call_id) return undefined;
  const call = index.toolLatest.get(approval.tool_call_id);
  return parseQuestionAnswers(approval, call?.tool.output);
}

function addError(draft: BlockDraft, seq: number, error: ErrorPayload): void {
  const { upgradingSeq, quotaMerged } = draft.context.index;
  if (error.code === RUNNER_UPGRADING_CODE) {
    if (seq === upgradingSeq) addNotice(draft, seq, upgradingNotice(error));
    return;
  }
  // A merged one shows on the card of its usage limit.
  const isMerged = quotaMerged.has(seq);
  const notice = errorEventNotice(error);
  if (!isMerged) addNotice(draft, seq, notice);
  draft.carry.failureShown = isMerged || notice.tone === 'danger';
}
