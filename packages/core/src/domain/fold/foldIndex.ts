import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { PersistedEvent, ToolPayload } from '@qd/contracts/events.ts';
import { isAutoResumeMessage } from '../notices/autoResume.ts';
import { modelSwitchReason, RUNNER_UPGRADING_CODE } from '../notices/notices.ts';
import { createPlanGateState, trackPlanGate, type PlanGateState } from '../notices/planGate.ts';
import { readPlanItems } from '../events/agentWords.ts';
import type { PlanPayload, SessionEvent, StatusPayload } from '../events/sessionEvent.ts';
import type { StepRecord } from './timelineItem.ts';
import { isPausedStop, isTurnEndStatus } from '../events/turnEnd.ts';

/**
 * What a fold knows across its blocks. A later event can change what an earlier block shows: a tool
 * call goes on, an approval is resolved, a plan moves. All such knowledge lives here, and
 * `indexEvents` tells which blocks it changes.
 */
export interface FoldIndex {
  /** Tool call → seq of its first event. */
  toolFirst: Map<string, number>;
  toolSeqs: Map<string, number[]>;
  /** Tool call → the payloads of all its events in one, and the time of the latest. */
  toolLatest: Map<string, { tool: ToolPayload; endAt: string }>;
  /** Tool call → number of tool calls below it, at all depths. */
  childTools: Map<string, number>;
  /** Tool calls that a plan or a question shows in their place. */
  planTools: Set<string>;

  steps: Map<string, StepRecord>;
  /** Step → first seqs of its tool calls. */
  stepTools: Map<string, Set<number>>;

  /** Seq of the latest "turn_started", 0 before the first. */
  planTurnSeq: number;
  planLatest: Map<string, PlanPayload>;
  /** Plan → where it shows: at its first event in the latest turn that touched it. */
  planAnchor: Map<string, { turnSeq: number; seq: number }>;

  approvalFirst: Map<string, number>;
  resolved: Set<string>;
  decisions: Map<string, string>;
  scopes: Map<string, string>;
  answeredBy: Map<string, string>;
  /** Approval → its resolution; `at` in epoch milliseconds, NaN when the time is unreadable. */
  resolvedInfo: Map<string, { seq: number; at: number }>;
  /** Seq of the first "allow" for the whole session. */
  firstSessionResolvedSeq: number;
  /** Tool call → seqs of the questions that it asked. */
  questionsByTool: Map<string, Set<number>>;

  scheduleDraft: Map<string, number>;
  scheduleRev: Map<string, { revision: number; lastUpdate: Record<string, unknown> }>;
  scheduleDeleted: Map<string, Record<string, unknown>>;
  timerLatest: Map<string, number>;
  /** Moves to another project that a later event took back. */
  regroupUndone: Set<number>;

  /** The notice of an update that nothing but errors has followed yet. */
  upgradingSeq?: number;
  /** The latest quota error that no message of the user has followed yet. */
  quotaErrSeq?: number;
  /** Quota errors that an automatic change of the model made good. */
  quotaMerged: Set<number>;

  planGate: PlanGateState;

  /** Seq of a turn's start → its end. */
  turnEnds: Map<number, { at: string; status: StatusPayload }>;
  /** Event type and message id → seq of the first event with it. */
  messageFirst: Map<string, number>;
}

/** Marks the block that holds this seq as changed. */
type Mark = (seq: number | undefined) => void;

export function createFoldIndex(): FoldIndex {
  return {
    toolFirst: new Map(),
    toolSeqs: new Map(),
    toolLatest: new Map(),
    childTools: new Map(),
    planTools: new Set(),
    steps: new Map(),
    stepTools: new Map(),
    planTurnSeq: 0,
    planLatest: new Map(),
    planAnchor: new Map(),
    approvalFirst: new Map(),
    resolved: new Set(),
    decisions: new Map(),
    scopes: new Map(),
    answeredBy: new Map(),
    resolvedInfo: new Map(),
    firstSessionResolvedSeq: Number.POSITIVE_INFINITY,
    questionsByTool: new Map(),
    scheduleDraft: new Map(),
    scheduleRev: new Map(),
    scheduleDeleted: new Map(),
    timerLatest: new Map(),
    regroupUndone: new Set(),
    quotaMerged: new Set(),
    planGate: createPlanGateState(),
    turnEnds: new Map(),
    messageFirst: new Map(),
  };
}

/** Takes in the next events. Returns the seqs whose blocks they change, some of them repeatedly. */
export function indexEvents(index: FoldIndex, events: readonly PersistedEvent[]): number[] {
  const marked: number[] = [];
  const mark: Mark = (seq) => {
    if (seq !== undefined) marked.push(seq);
  };

  for (const event of events as readonly SessionEvent[]) {
    indexUpgrade(index, event, mark);
    indexQuota(index, event, mark);
    if (event.type === 'message' || event.type === 'status') {
      trackPlanGate(index.planGate, event).forEach(mark);
    }
    indexPayload(index, event, mark);
  }
  return marked;
}

/** The decision of an "approval_resolved" status. An answer with a scope allows. */
export function approvalDecision(status: StatusPayload): string | undefined {
  return status.decision || (status.approval_scope ? 'allow' : undefined);
}

function indexUpgrade(index: FoldIndex, event: SessionEvent, mark: Mark): void {
  const isUpgrade = event.type === 'error' && event.payload?.code === RUNNER_UPGRADING_CODE;
  if (event.type === 'error' && !isUpgrade) return;
  mark(index.upgradingSeq);
  index.upgradingSeq = isUpgrade ? event.seq : undefined;
}

function indexQuota(index: FoldIndex, event: SessionEvent, mark: Mark): void {
  if (event.type === 'error' && event.payload?.code === 'quota_exhausted') {
    index.quotaErrSeq = event.seq;
  } else if (index.quotaErrSeq === undefined) {
    return;
  } else if (event.type === 'message') {
    const isFromUser = event.payload?.role === 'user' && !isAutoResumeMessage(event.payload);
    if (isFromUser) index.quotaErrSeq = undefined;
  } else if (event.type === 'status' && event.payload?.status === 'model_switched') {
    if (modelSwitchReason(event.payload) !== 'auto_fallback') return;
    index.quotaMerged.add(index.quotaErrSeq);
    mark(index.quotaErrSeq);
    index.quotaErrSeq = undefined;
  }
}

function indexPayload(index: FoldIndex, event: SessionEvent, mark: Mark): void {
  if (!event.payload) return;
  switch (event.type) {
    case 'tool':
      indexTool(index, event, event.payload, mark);
      break;
    case 'step':
      indexStep(index, event.payload, mark);
      break;
    case 'plan':
      indexPlan(index, event.seq, event.payload, mark);
      break;
    case 'approval':
      indexApproval(index, event.seq, event.payload, mark);
      break;
    case 'status':
      indexStatus(index, event, event.payload, mark);
      break;
    case 'message':
    case 'thinking': {
      const key = `${event.type}:${event.payload.message_id}`;
      if (!index.messageFirst.has(key)) index.messageFirst.set(key, event.seq);
      break;
    }
    case 'error':
      break;
  }
}

function indexTool(index: FoldIndex, event: SessionEvent, tool: ToolPayload, mark: Mark): void {
  const id = tool.tool_call_id;
  if (!id) return;

  const earlier = index.toolLatest.get(id)?.tool;
  const merged = earlier ? mergeTool(earlier, tool) : tool;
  index.toolLatest.set(id, { tool: merged, endAt: event.created_at });
  append(index.toolSeqs, id, event.seq);
  if (earlier) {
    mark(index.toolFirst.get(id));
  } else {
    index.toolFirst.set(id, event.seq);
    if (tool.parent_tool_use_id) countChildTool(index, tool.parent_tool_use_id, mark);
  }
  index.questionsByTool.get(id)?.forEach(mark);
  if (merged.step_id) add(index.stepTools, merged.step_id, index.toolFirst.get(id) ?? event.seq);
}

/** The later payload counts, but for what later events of a call leave out. */
function mergeTool(earlier: ToolPayload, later: ToolPayload): ToolPayload {
  return {
    ...earlier,
    ...later,
    input: later.input ?? earlier.input,
    path: later.path ?? earlier.path,
  };
}

/** Counts a new tool call for all calls above it. */
function countChildTool(index: FoldIndex, parentId: string, mark: Mark): void {
  const counted = new Set<string>();
  let id: string | undefined = parentId;
  while (id && !counted.has(id)) {
    counted.add(id);
    index.childTools.set(id, (index.childTools.get(id) ?? 0) + 1);
    mark(index.toolFirst.get(id));
    id = index.toolLatest.get(id)?.tool.parent_tool_use_id;
  }
}

function indexStep(index: FoldIndex, step: StepRecord, mark: Mark): void {
  if (!step.step_id) return;
  index.steps.set(step.step_id, step);
  index.stepTools.get(step.step_id)?.forEach(mark);
}

function indexPlan(index: FoldIndex, seq: number, plan: PlanPayload, mark: Mark): void {
  if (!plan.plan_id) return;
  index.planLatest.set(plan.plan_id, { ...plan, items: readPlanItems(plan.items) });
  if (plan.source_tool_call_id) hideTool(index, plan.source_tool_call_id, mark);

  const anchor = index.planAnchor.get(plan.plan_id);
  mark(anchor?.seq);
  if (anchor?.turnSeq === index.planTurnSeq) return;
  index.planAnchor.set(plan.plan_id, { turnSeq: index.planTurnSeq, seq });
}

function indexApproval(index: FoldIndex, seq: number, approval: ApprovalPayload, mark: Mark): void {
  const { approval_id: id, tool_call_id: toolCallId, kind } = approval;
  if (!id || index.approvalFirst.has(id)) return;
  index.approvalFirst.set(id, seq);
  if (kind !== 'question' || !toolCallId) return;
  add(index.questionsByTool, toolCallId, seq);
  hideTool(index, toolCallId, mark);
}

/** A plan or a question shows in place of the tool call that made it. */
function hideTool(index: FoldIndex, toolCallId: string, mark: Mark): void {
  if (index.planTools.has(toolCallId)) return;
  index.planTools.add(toolCallId);
  index.toolSeqs.get(toolCallId)?.forEach(mark);
}

function indexStatus(
  index: FoldIndex,
  event: SessionEvent,
  status: StatusPayload,
  mark: Mark,
): void {
  const end = index.turnEnds.get(index.planTurnSeq);
  if (isTurnEndStatus(status.status) && (!end || isPausedStop(end.status))) {
    index.turnEnds.set(index.planTurnSeq, { at: end?.at ?? event.created_at, status });
    mark(index.planTurnSeq);
  }
  switch (status.status) {
    case 'local_exec_reconnected':
      // The pause is over: the work goes on in the next turn.
      if (!end || !isPausedStop(end.status)) break;
      index.turnEnds.set(index.planTurnSeq, { at: end.at, status: { status: 'turn_completed' } });
      mark(index.planTurnSeq);
      break;
    case 'turn_started':
      index.planTurnSeq = event.seq;
      break;
    case 'approval_resolved':
      indexResolution(index, event, status, mark);
      break;
    case 'schedule_draft': {
      const taskId = status.schedule_draft?.task_id;
      if (taskId && !index.scheduleDraft.has(taskId)) index.scheduleDraft.set(taskId, event.seq);
      break;
    }
    case 'schedule_updated': {
      const lastUpdate = status.schedule_updated;
      if (!lastUpdate || !index.scheduleDraft.has(lastUpdate.task_id)) break;
      const { revision } = index.scheduleRev.get(lastUpdate.task_id) ?? { revision: 0 };
      index.scheduleRev.set(lastUpdate.task_id, { revision: revision + 1, lastUpdate });
      mark(index.scheduleDraft.get(lastUpdate.task_id));
      break;
    }
    case 'schedule_deleted': {
      const deleted = status.schedule_deleted;
      if (!deleted || !index.scheduleDraft.has(deleted.task_id)) break;
      index.scheduleDeleted.set(deleted.task_id, deleted);
      mark(index.scheduleDraft.get(deleted.task_id));
      break;
    }
    case 'timer_event': {
      const taskId = status.timer_event?.task_id;
      if (!taskId) break;
      mark(index.timerLatest.get(taskId));
      index.timerLatest.set(taskId, event.seq);
      break;
    }
    case 'session_regrouped': {
      const undone = status.regroup?.undo_of_seq;
      if (!undone || index.regroupUndone.has(undone)) break;
      index.regroupUndone.add(undone);
      mark(undone);
      break;
    }
    default:
      break;
  }
}

function indexResolution(
  index: FoldIndex,
  event: SessionEvent,
  status: StatusPayload,
  mark: Mark,
): void {
  const id = status.approval_id;
  if (!id) return;

  const decision = approvalDecision(status);
  index.resolved.add(id);
  if (decision) index.decisions.set(id, decision);
  if (status.approval_scope) index.scopes.set(id, status.approval_scope);
  if (status.answered_by) index.answeredBy.set(id, status.answered_by);
  index.resolvedInfo.set(id, { seq: event.seq, at: Date.parse(event.created_at) });
  if (status.approval_scope === 'session' && decision === 'allow') {
    index.firstSessionResolvedSeq = Math.min(index.firstSessionResolvedSeq, event.seq);
  }
  mark(index.approvalFirst.get(id));
}

function append(lists: Map<string, number[]>, key: string, seq: number): void {
  const list = lists.get(key);
  if (list) list.push(seq);
  else lists.set(key, [seq]);
}

function add(sets: Map<string, Set<number>>, key: string, seq: number): void {
  const set = sets.get(key);
  if (set) set.add(seq);
  else sets.set(key, new Set([seq]));
}
