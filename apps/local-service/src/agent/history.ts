import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { PersistedEvent, ToolPayload } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { SessionLog } from '../sessionLog.ts';
import { endsTurn, type Decision, type MessagePayload, type StatusPayload } from './events.ts';
import { firstLine } from './firstLine.ts';
import { textOf } from './messageText.ts';

/** What a session's log says about its present. Nothing here is kept elsewhere. */

type Events = readonly PersistedEvent[];

/** A rough average over code and prose. */
const CHARACTERS_PER_TOKEN = 4;

export function isStatus(event: PersistedEvent): event is PersistedEvent<StatusPayload> {
  return event.type === 'status';
}

function isApproval(event: PersistedEvent): event is PersistedEvent<ApprovalPayload> {
  return event.type === 'approval';
}

export function isUserMessage(event: PersistedEvent): event is PersistedEvent<MessagePayload> {
  return event.type === 'message' && (event.payload as MessagePayload).role === 'user';
}

const CLOSED_STATES: ReadonlySet<string> = new Set(['archived', 'deleted', 'remote']);

/** Takes no messages any more. */
export function isClosed({ session }: SessionLog): boolean {
  return CLOSED_STATES.has(session.state);
}

/** The turn that has started and not ended. */
export function openTurn(
  events: Events,
): { seq: number; turn: number; startedMs: number } | undefined {
  const last = events.findLast(
    (event) =>
      isStatus(event) && (event.payload.status === 'turn_started' || endsTurn(event.payload)),
  );
  if (!last || endsTurn(last.payload as StatusPayload)) return undefined;
  return { seq: last.seq, turn: turnOf(last), startedMs: Date.parse(last.created_at) };
}

/** How a turn has really ended. One whose agent did nothing after an error has failed, though completed. */
export function realEnd<Status extends string>(status: Status, events: Events) {
  const lastAct = events.findLast(({ type }) => type !== 'status');
  return status === 'turn_completed' && lastAct?.type === 'error' ? 'run_failed' : status;
}

/** What the open turn has taken so far. */
export function measureTurn({ session, events }: SessionLog, nowMs: number) {
  const { seq = 0, startedMs = nowMs } = openTurn(events) ?? {};
  const text = JSON.stringify(events.filter((event) => event.seq > seq));
  const input_tokens = session.context_tokens ?? 0;
  const output_tokens = Math.ceil(text.length / CHARACTERS_PER_TOKEN);
  return {
    usage: { input_tokens, output_tokens },
    timing: { duration_ms: nowMs - startedMs },
    context_tokens: input_tokens + output_tokens,
  };
}

export function lastTurnNumber(events: Events): number {
  const last = events.findLast(
    (event) => isStatus(event) && event.payload.status === 'turn_started',
  );
  return last ? turnOf(last) : 0;
}

function turnOf(event: PersistedEvent): number {
  return (event.payload as { turn?: number }).turn ?? 0;
}

export function findUserMessage(
  events: Events,
  clientMsgId: string,
): PersistedEvent<MessagePayload> | undefined {
  return events.findLast(
    (event): event is PersistedEvent<MessagePayload> =>
      isUserMessage(event) && event.payload.clientMsgId === clientMsgId,
  );
}

export function lastUserMessage(events: Events): MessagePayload | undefined {
  return events.findLast(isUserMessage)?.payload;
}

/** Names a chat that has no title yet after the user's message. */
export function nameFields({ session, events }: SessionLog): Partial<Session> {
  if (session.title) return {};
  const text = textOf(lastUserMessage(events) ?? {});
  return { title: firstLine(text, 60), title_pending: false };
}

/** The messages that have waited for a paid plan since the plan gate was opened last. */
export function heldMessages(events: Events): PersistedEvent<MessagePayload>[] {
  const opened = events.findLastIndex(
    (event) =>
      isStatus(event) &&
      event.payload.status === 'plan_gate' &&
      event.payload.plan_gate.state === 'cleared',
  );
  return events
    .slice(opened + 1)
    .filter(isUserMessage)
    .filter(({ payload }) => payload.delivery_state === 'awaiting_plan');
}

export function findApproval(events: Events, approvalId: string): ApprovalPayload | undefined {
  return events.filter(isApproval).find(({ payload }) => payload.approval_id === approvalId)
    ?.payload;
}

/** The approvals that nobody has answered yet, in the order in which they were asked. */
export function openApprovals(events: Events): ApprovalPayload[] {
  const open = new Map<string, ApprovalPayload>();
  for (const event of events) {
    if (isApproval(event)) open.set(event.payload.approval_id, event.payload);
    else if (isStatus(event) && event.payload.status === 'approval_resolved') {
      open.delete(event.payload.approval_id);
    }
  }
  return [...open.values()];
}

/** The user allowed this tool once and with it for the rest of the session. */
export function allowsForSession(events: Events, tool: string | undefined): boolean {
  return resolutions(events).some(
    ({ decision, approval_scope, approval_id }) =>
      decision === 'allow' &&
      approval_scope === 'session' &&
      findApproval(events, approval_id)?.tool === tool,
  );
}

export function lastDecision(events: Events): Decision | undefined {
  return resolutions(events).at(-1)?.decision;
}

export function findResolution(events: Events, approvalId: string) {
  return resolutions(events).find(({ approval_id }) => approval_id === approvalId);
}

function resolutions(events: Events) {
  return events
    .filter(isStatus)
    .map(({ payload }) => payload)
    .filter((payload) => payload.status === 'approval_resolved');
}

/** Tool calls by id, in the order of their start, each put together from all of its events. */
export function toolCalls(events: Events): Map<string, ToolPayload> {
  const calls = new Map<string, ToolPayload>();
  for (const { type, payload } of events) {
    if (type !== 'tool') continue;
    const call = payload as ToolPayload;
    calls.set(call.tool_call_id, { ...calls.get(call.tool_call_id), ...call });
  }
  return calls;
}

/** The call itself and everything that runs inside it, at any depth. */
export function callsWithin(events: Events, toolCallId: string): ToolPayload[] {
  const within = new Set([toolCallId]);
  return [...toolCalls(events).values()].filter((call) => {
    if (within.has(call.parent_tool_use_id ?? '')) within.add(call.tool_call_id);
    return within.has(call.tool_call_id);
  });
}

export function isRunning({ phase, subagent }: ToolPayload): boolean {
  if (subagent?.state) return ['running', 'queued', 'waiting'].includes(subagent.state);
  return phase === 'started' || phase === 'output';
}

export function backgroundSubagents(events: Events): ToolPayload[] {
  return [...toolCalls(events).values()].filter(
    (call) => call.subagent?.background && isRunning(call),
  );
}
