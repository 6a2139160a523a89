import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { ToolPayload } from '@qd/contracts/events.ts';
import type { TextPair } from '../text.ts';
import type { QuestionAnswer } from '../domain/notices/approvalRecord.ts';
import type { RegroupNote } from '../domain/notices/regroup.ts';
import type { SpawnNote } from '../domain/subagents/spawn.ts';
import type {
  ModelRef,
  ModelSwitch,
  NoticeAction,
  NoticeTimer,
  NoticeTone,
  PlanEntry,
  RunEnvMark,
  ScheduleDraft,
  StepRecord,
  TurnSource,
} from '../domain/fold/timelineItem.ts';
import type { TurnEnd } from '../domain/events/turnEnd.ts';

/**
 * One row of a session's transcript. A row handed out is never changed: an unchanged row stays the
 * same object, a changed one is a new object under the same key.
 */
export type TimelineRow =
  | UserRow
  | TurnGapRow
  | RunHeadRow
  | AnswerChunkRow
  | MediaRow
  | ThinkingRow
  | ActionGroupRow
  | SubagentRow
  | ApprovalRow
  | PlanRow
  | PlanGateRow
  | ResultRow
  | ErrorRow
  | StatusRow
  | ScheduleRow
  | SupersededRow
  | DividerRow;

export type TimelineRowKind = TimelineRow['kind'];

interface Row<Kind extends string> {
  key: string;
  kind: Kind;
  turnId: string;
  seq?: number;
}

/** An attachment as messages show it. */
export interface AttachmentView {
  id: string;
  kind?: string;
  name?: string;
  size?: number;
  contentType?: string;
  derivedFrom?: string;
  annotations?: unknown;
  previewUrl?: string;
}

export interface UserRow extends Row<'user'> {
  text: string;
  attachments?: AttachmentView[];
  clientMsgId?: string;
  at?: string;
  edited?: true;
  autoResume?: true;
  noteLabel?: string;
  noteMsg?: TextPair;
  noteIcon?: 'sched';
  spawnNote?: SpawnNote;
  /** Of a message that the service has not confirmed yet. */
  outbox?: 'sending' | 'resending' | 'sent' | 'failed';
  outboxError?: string;
  outboxErrorMsg?: TextPair;
}

/** The boundary before a run; shows nothing itself. */
export interface TurnGapRow extends Row<'turnGap'> {
  startedAt?: string;
  endedAt?: string;
  end?: TurnEnd;
  durationMs?: number;
  continued?: true;
}

export interface RunHeadRow extends Row<'runHead'> {
  runId: string;
  startedAt?: string;
  endedAt?: string;
  end?: TurnEnd;
  durationMs?: number;
  local?: true;
  continued?: true;
  approvals: { at?: string; resolvedAt?: string; resolved: boolean }[];
  /** Keys of the rows that fold away under this head. */
  process: string[];
  forceOpen?: true;
  lastAt?: string;
}

export interface AnswerChunkRow extends Row<'answerChunk'> {
  parent?: string;
  messageId: string;
  index: number;
  markdown: string;
  hash: string;
  last: boolean;
}

export interface MediaRow extends Row<'media'> {
  parent?: string;
  messageId: string;
  images: AttachmentView[];
  caption?: string;
}

export interface ThinkingRow extends Row<'thinking'> {
  parent?: string;
  messageId: string;
  text: string;
  summaryOnly?: true;
  durationMs?: number;
  at?: string;
  /** On the first of several merged rows; the others have `merged`. */
  segment?: { durationMs: number; text: string };
  merged?: true;
}

export interface ActionGroupRow extends Row<'actionGroup'> {
  stepId: string;
  tools: ToolPayload[];
  toolTimes: Record<string, { at?: string; endAt?: string }>;
  step?: StepRecord;
  spawn?: true;
  at?: string;
  endAt?: string;
}

export interface SubagentRow extends Row<'subagent'> {
  toolCallId: string;
  tool: ToolPayload;
  stepCount: number;
  at?: string;
  endAt?: string;
  /** On the first of several adjacent subagents; the others have `grouped`. */
  group?: string[];
  grouped?: true;
}

export interface ApprovalRow extends Row<'approval'> {
  approvalId: string;
  approval: ApprovalPayload;
  resolved: boolean;
  decision?: string;
  scope?: string;
  answeredBy?: string;
  answers?: readonly QuestionAnswer[];
  auto?: true;
  at?: string;
  resolvedAt?: string;
}

export interface PlanRow extends Row<'plan'> {
  parent?: string;
  planId: string;
  items: PlanEntry[];
  explanation?: string;
  at?: string;
}

export interface PlanGateRow extends Row<'planGate'> {
  clientMsgId: string;
  at?: string;
  state: string;
  card: boolean;
  done: boolean;
}

export interface ResultRow extends Row<'result'> {
  turn?: number;
  at?: string;
  prLinks: string[];
  files?: string[];
  usage?: unknown;
  branch?: string;
  durationMs?: number;
  sources?: TurnSource[];
}

export interface ErrorRow extends Row<'error'> {
  code?: string;
  text: string;
  msg?: TextPair;
  detail?: string;
  action?: NoticeAction;
}

export interface StatusRow extends Row<'status'> {
  variant: 'notice' | 'runEnv' | 'modelSwitch' | 'env';
  text: string;
  msg?: TextPair;
  tone?: NoticeTone;
  action?: NoticeAction;
  icon?: string;
  runEnv?: RunEnvMark;
  timer?: NoticeTimer;
  regroup?: RegroupNote;
  modelSwitch?: ModelSwitch;
  /** Of a switch that the service made by itself. */
  fallback?: SourceFallback;
  done?: boolean;
}

/** Another source took over when one was used up, or gave back once that had recovered. */
export interface SourceFallback {
  reason: 'auto_fallback' | 'auto_fallback_restore';
  from?: ModelRef;
  to?: ModelRef;
}

export interface ScheduleRow extends Row<'schedule'> {
  draft: ScheduleDraft;
  revision: number;
  lastUpdate?: Record<string, unknown>;
  deleted?: Record<string, unknown>;
}

export interface SupersededRow extends Row<'superseded'> {
  fromSeq: number;
  newSeq: number;
  count: number;
}

export interface DividerRow extends Row<'divider'> {
  text: string;
  msg?: TextPair;
  sub?: string;
  subMsg?: TextPair;
}

export function rowKey(turnId: string, kind: TimelineRowKind, partId: string): string {
  return `${turnId}:${kind}:${partId}`;
}

/** The turn id of a row that a view builds itself, such as that of a message still being sent. */
export function localRowKey(id: string): string {
  return `local-${id}`;
}

/** Whether a run shows its process unfolded at first: while it may still need the user. */
export function isRunOpen({ forceOpen, approvals, end }: RunHeadRow): boolean {
  if (forceOpen || approvals.some(({ resolved }) => !resolved)) return true;
  return end !== 'done' && end !== 'steer';
}

export function isSubagentTool(tool: ToolPayload): boolean {
  return Boolean(tool.subagent) || tool.tool === 'Task' || tool.tool === 'Agent';
}
