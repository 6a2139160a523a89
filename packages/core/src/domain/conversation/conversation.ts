/*
 * Keeps what a page knows of one conversation, and changes it through a pure reducer that gets the
 * time as an argument. Stored events come in by `persistent` or `prepend`, live updates by
 * `ephemeral`. When `persistent` brings the stored form of an answer or thought, the streamed
 * entry goes and its id is remembered, so that a late update cannot bring it back. A message sent
 * from here waits in the outbox until a stored user message with the same `clientMsgId` replaces
 * it. Maps, sets and arrays are copied on change, never altered in place, so consumers can compare
 * them by identity.
 */
import type { Attachment, PersistedEvent } from '@qd/contracts/events.ts';
import { approvalDecision } from '../fold/foldIndex.ts';
import type { SessionEvent } from '../events/sessionEvent.ts';
import {
  answerKey,
  grownAnswer,
  grownThought,
  type MessageQueue,
  type MessageUpdate,
  type StreamedAnswer,
  type StreamedThought,
  type StreamEvent,
  type ThinkingUpdate,
} from '../events/streamEvent.ts';
import type { ConversationOutboxEntry, LocalAnswer } from '../fold/timelineItem.ts';
import { isSteeredStop, isTurnEndStatus } from '../events/turnEnd.ts';

/** How long the service may take to accept an answer before it counts as failed. */
export const ANSWER_TIMEOUT_MS = 15_000;

/** What an open session page knows of its conversation. Changed only by `conversationReducer`. */
export interface ConversationState {
  /** By rising seq, each once. */
  readonly persisted: readonly PersistedEvent[];
  /** The highest seq taken in, 0 when none. */
  readonly maxSeq: number;
  /** The answers that stream in the current turn, in the order in which they began. */
  readonly streams: ReadonlyMap<string, StreamEntry>;
  /**
   * The thoughts that stream, by plain message id; the `th:` prefix is used in `doneMessageIds`
   * alone.
   */
  readonly thinks: ReadonlyMap<string, ThinkEntry>;
  /** What is stored by now, so that late updates change nothing. See `doneIdOf`. */
  readonly doneMessageIds: ReadonlySet<string>;
  /**
   * In the order of first sending: a retry keeps its place. An accepted message stays here as
   * 'sent' until its stored event arrives.
   */
  readonly outbox: readonly ConversationOutboxEntry[];
  /** The user's answers, by approval id. */
  readonly answers: ReadonlyMap<string, LocalAnswer>;
  /** When a message sent from here began a turn that the service has not opened yet. */
  readonly localTurnStart?: number;
  /** The messages that wait for the running turn to end. */
  readonly queue?: MessageQueue;
}

export interface StreamEntry extends StreamedAnswer {
  readonly key: string;
  readonly role?: string;
  readonly turn?: number;
}

export interface ThinkEntry extends StreamedThought {
  readonly key: string;
  readonly turn?: number;
}

/** Times are epoch milliseconds. */
export type ConversationAction =
  | { type: 'reset' }
  | { type: 'hydrate'; state: ConversationState }
  | { type: 'prepend'; msgs: readonly PersistedEvent[] }
  | { type: 'persistent'; msg: PersistedEvent }
  | { type: 'ephemeral'; ev: StreamEvent }
  | {
      type: 'send';
      clientMsgId: string;
      text: string;
      attachments?: Attachment[];
      /**
       * Counts for a first send only; a retry starts from the reducer's `nowMs`.
       */
      startedAt?: number;
    }
  | { type: 'unsend'; clientMsgId: string }
  | {
      type: 'sendResult';
      clientMsgId: string;
      status: 'sent' | 'failed';
      error?: string;
      /**
       * The service took the message, but it begins no turn yet, so `isInFlight` leaves it out.
       */
      awaitingPlan?: boolean;
    }
  | { type: 'answer'; approvalId: string; decision: string; answer?: string; scope?: string }
  | {
      type: 'answerResult';
      approvalId: string;
      status: 'done' | 'failed' | 'conflict';
      error?: string;
      timedOut?: boolean;
    };

type Action<Type extends ConversationAction['type']> = Extract<ConversationAction, { type: Type }>;

/**
 * Shared by each reset, so its maps and sets must not be changed in place.
 */
export const INITIAL_CONVERSATION: ConversationState = {
  persisted: [],
  maxSeq: 0,
  streams: new Map(),
  thinks: new Map(),
  doneMessageIds: new Set(),
  outbox: [],
  answers: new Map(),
};

/** An action that changes nothing returns the same state. */
export function conversationReducer(
  state: ConversationState,
  action: ConversationAction,
  nowMs: number,
): ConversationState {
  switch (action.type) {
    case 'reset':
      return INITIAL_CONVERSATION;
    case 'hydrate':
      return hydrate(action.state);
    case 'prepend':
      return prepend(state, action.msgs);
    case 'persistent':
      return store(state, action.msg as SessionEvent);
    case 'ephemeral':
      return stream(state, action.ev, nowMs);
    case 'send':
      return send(state, action, nowMs);
    case 'unsend':
      return withoutOutboxEntry(state, action.clientMsgId);
    case 'sendResult':
      return settleSend(state, action);
    case 'answer': {
      const { approvalId, decision, answer, scope } = action;
      // Replaces an earlier answer as a whole, so the error and timeout of a failed try are gone
      // when the user answers again.
      return withAnswer(state, approvalId, { decision, answer, scope, status: 'sending' });
    }
    case 'answerResult': {
      const { approvalId, status, error, timedOut } = action;
      const answer = state.answers.get(approvalId);
      // A result can come after a reset has dropped its answer; there is nothing left to settle
      // then.
      if (!answer) return state;
      const isTimedOut = timedOut ? true : undefined;
      // The decision and scope stay. `error` and `timedOut` are overwritten even with undefined,
      // so a late success clears what a timeout had set.
      return withAnswer(state, approvalId, { ...answer, status, error, timedOut: isTimedOut });
    }
  }
}

/** The mark of a stored answer or thought in `doneMessageIds`. */
export function doneIdOf(event: PersistedEvent): string | undefined {
  const { type, payload } = event as SessionEvent;
  const messageId = (type === 'message' || type === 'thinking') && payload?.message_id;
  if (!messageId) return undefined;
  // An answer and a thought can share a message id. The prefix keeps them apart: for `m1` the
  // thought is marked `th:m1` and the answer `m1`, so storing the thought does not block the
  // answer that still streams.
  return type === 'thinking' ? `th:${messageId}` : messageId;
}

export function isInFlight({ status, awaitingPlan }: ConversationOutboxEntry): boolean {
  // 'sent' still counts, because the entry remains until the stored message removes it. A failed
  // message does not.
  return (status === 'sending' || status === 'sent') && !awaitingPlan;
}

/** Whether a turn is running. A steered stop leaves the work of its turn going. */
function persistedTurnOpen(events: readonly PersistedEvent[]): boolean {
  // Searches from the newest event for the last one that decides. A steered stop is passed over:
  // after `turn_started` and a steered stop the turn is still open, after `turn_started` and
  // another end it is closed.
  const last = (events as readonly SessionEvent[]).findLast(({ type, payload }) => {
    if (type !== 'status' || !payload) return false;
    const isEnd = isTurnEndStatus(payload.status) && !isSteeredStop(payload);
    return isEnd || payload.status === 'turn_started';
  });
  return last?.type === 'status' && last.payload?.status === 'turn_started';
}

/** Whether the user allowed some kind of request for the whole task. */
export function hasSessionWideAllow({ answers, persisted }: ConversationState): boolean {
  return (
    allowsForTask(answers) ||
    (persisted as readonly SessionEvent[]).some(
      ({ type, payload }) =>
        type === 'status' &&
        payload?.status === 'approval_resolved' &&
        payload.approval_scope === 'session' &&
        approvalDecision(payload) === 'allow',
    )
  );
}

/** Whether one of the user's own answers allows some kind of request for the whole task. */
export function allowsForTask(answers: ConversationState['answers']): boolean {
  // An answer counts as soon as it is being sent. If it then fails or meets a conflict, the
  // permission no longer holds.
  return [...answers.values()].some(
    ({ decision, scope, status }) =>
      decision === 'allow' && scope === 'session' && (status === 'sending' || status === 'done'),
  );
}

/**
 * Takes over a saved state without what belonged to the live connection: streams, queue, local
 * turn start, and messages still under way. Failed messages stay, as do stored events, their marks
 * and the answers.
 */
function hydrate(state: ConversationState): ConversationState {
  const { localTurnStart: _localTurnStart, queue: _queue, ...kept } = state;
  return {
    ...kept,
    streams: new Map(),
    thinks: new Map(),
    outbox: state.outbox.filter(({ status }) => status === 'failed'),
  };
}

function prepend(state: ConversationState, msgs: readonly PersistedEvent[]): ConversationState {
  // With nothing stored yet, Infinity lets all messages through.
  const firstSeq = state.persisted[0]?.seq ?? Infinity;
  const older = new Map<number, PersistedEvent>();
  for (const msg of msgs) {
    // Drops the overlap with what is held, and repeats within the page. If the first held seq is
    // 10, then 9, 8, 9, 10 adds 8 and 9.
    if (msg.seq < firstSeq && !older.has(msg.seq)) older.set(msg.seq, msg);
  }
  if (older.size === 0) return state;

  const added = [...older.values()].toSorted((a, b) => a.seq - b.seq);
  // `maxSeq` rises here only if it was behind, as in an empty state: after adding 3 and 4 it is 4,
  // and `store` then refuses a second 4.
  return {
    ...state,
    persisted: [...added, ...state.persisted],
    maxSeq: Math.max(state.maxSeq, added.at(-1)?.seq ?? 0),
    doneMessageIds: withDoneIds(state.doneMessageIds, added),
  };
}

function store(state: ConversationState, event: SessionEvent): ConversationState {
  // Refuses repeats and anything late, which keeps `persisted` sorted without a search. Events
  // must therefore come in rising order: once 8 is in, 7 is ignored.
  if (event.seq <= state.maxSeq) return state;

  const next: ConversationState = {
    ...state,
    persisted: [...state.persisted, event],
    maxSeq: event.seq,
    doneMessageIds: withDoneIds(state.doneMessageIds, [event]),
  };
  const { type, payload } = event;
  if (type === 'message' && payload) {
    // `answerKey` must give the same key here as in `streamAnswer`, or the streamed copy would
    // stay beside the stored one.
    const stored = { ...next, streams: without(state.streams, answerKey(payload)) };
    const clientMsgId = payload.clientMsgId || event.clientMsgId;
    // Without an id no entry matches, so a user message sent from elsewhere leaves the outbox
    // alone.
    return payload.role === 'user' ? withoutOutboxEntry(stored, clientMsgId) : stored;
  }
  if (type === 'thinking' && payload) {
    return { ...next, thinks: without(state.thinks, payload.message_id) };
  }
  if (type === 'status' && payload && isTurnEndStatus(payload.status)) {
    // Any end clears the streams, also those that were never stored. After a steered stop the work
    // goes on, so the local start is kept.
    const localTurnStart = isSteeredStop(payload) ? state.localTurnStart : undefined;
    return { ...next, streams: new Map(), thinks: new Map(), localTurnStart };
  }
  return next;
}

function stream(state: ConversationState, event: StreamEvent, nowMs: number): ConversationState {
  const { type, payload } = event;
  if (!payload) return state;
  if (type === 'thinking') return streamThought(state, payload, nowMs);
  if (type === 'message') return streamAnswer(state, payload);
  // `queue_changed` is the one status taken from the stream. Turn starts and ends count only once
  // they are stored.
  if (type !== 'status' || payload.status !== 'queue_changed' || !payload.queue) return state;
  return { ...state, queue: { ...payload.queue } };
}

function streamAnswer(state: ConversationState, update: MessageUpdate): ConversationState {
  const key = answerKey(update);
  // An update can arrive after its stored message; taking it in would show the answer twice.
  if (state.doneMessageIds.has(key)) return state;
  const { role, turn } = update;
  const entry = { key, role, turn, ...grownAnswer(state.streams.get(key), update) };
  return { ...state, streams: withEntry(state.streams, key, entry) };
}

function streamThought(
  state: ConversationState,
  update: ThinkingUpdate,
  nowMs: number,
): ConversationState {
  const key = update.message_id;
  if (!key || state.doneMessageIds.has(`th:${key}`)) return state;

  // `nowMs` serves as the start only when the thought is new here; later updates build on the held
  // entry.
  const before = state.thinks.get(key) ?? { key, text: '', startedAt: nowMs };
  const thought = grownThought<ThinkEntry>(before, update);
  // A closing update may lack the turn, so the one known before is kept.
  const entry = update.ended
    ? { ...thought, turn: update.turn ?? before.turn }
    : // A thought that had ended goes on.
      { ...thought, turn: update.turn, ended: undefined, durationMs: undefined };
  return { ...state, thinks: withEntry(state.thinks, key, entry) };
}

function send(state: ConversationState, action: Action<'send'>, nowMs: number): ConversationState {
  const { clientMsgId, text, attachments, startedAt = nowMs } = action;
  const isRetry = state.outbox.some((entry) => entry.clientMsgId === clientMsgId);
  // While a stored turn is open, the message starts none of its own. Otherwise a first send counts
  // from `startedAt` and a retry from now: begun at 1000 and retried at 9000, it gives 9000.
  const turnStart = persistedTurnOpen(state.persisted) ? undefined : isRetry ? nowMs : startedAt;
  // A start already set wins. Messages sent at 1000 and 4000, before the service opens the turn,
  // leave it at 1000.
  return {
    ...state,
    localTurnStart: state.localTurnStart ?? turnStart,
    outbox: isRetry
      ? withOutboxFields(state.outbox, clientMsgId, { status: 'sending', error: undefined })
      : [...state.outbox, { clientMsgId, text, attachments, status: 'sending' }],
  };
}

function settleSend(state: ConversationState, action: Action<'sendResult'>): ConversationState {
  const { clientMsgId, status, error, awaitingPlan } = action;
  const isHeld = state.outbox.some((entry) => entry.clientMsgId === clientMsgId);
  // The stored message may have come before the service's answer, and taken the entry with it. Its
  // turn is about to begin, unless it waits for the plan.
  if (!isHeld && !awaitingPlan) return state;

  // `awaitingPlan` is added only when true, so a result without it does not overwrite the field
  // with undefined.
  const fields = { status, error, ...(awaitingPlan && ({ awaitingPlan } as const)) };
  const outbox = withOutboxFields(state.outbox, clientMsgId, fields);
  // The local start lasts as long as some message is in flight. Of two being sent, the first
  // failure keeps it and the second clears it.
  const localTurnStart = outbox.some(isInFlight) ? state.localTurnStart : undefined;
  return { ...state, outbox, localTurnStart };
}

function withOutboxFields(
  outbox: readonly ConversationOutboxEntry[],
  clientMsgId: string,
  fields: Partial<ConversationOutboxEntry>,
): readonly ConversationOutboxEntry[] {
  return outbox.map((entry) =>
    entry.clientMsgId === clientMsgId ? { ...entry, ...fields } : entry,
  );
}

function withoutOutboxEntry(
  state: ConversationState,
  clientMsgId: string | undefined,
): ConversationState {
  const outbox = state.outbox.filter((entry) => entry.clientMsgId !== clientMsgId);
  // Returning the same state for an unknown id keeps the promise of the reducer for `unsend`.
  return outbox.length === state.outbox.length ? state : { ...state, outbox };
}

function withAnswer(
  state: ConversationState,
  approvalId: string,
  answer: LocalAnswer,
): ConversationState {
  return { ...state, answers: withEntry(state.answers, approvalId, answer) };
}

function withDoneIds(
  done: ReadonlySet<string>,
  events: readonly PersistedEvent[],
): ReadonlySet<string> {
  const added = events.flatMap((event) => doneIdOf(event) ?? []);
  // Keeps the same set when there is nothing to add, which includes events without a mark.
  return added.every((id) => done.has(id)) ? done : new Set([...done, ...added]);
}

function withEntry<Value>(
  map: ReadonlyMap<string, Value>,
  key: string,
  value: Value,
): ReadonlyMap<string, Value> {
  // Setting a key that exists keeps its position in a Map, so a growing answer does not move
  // behind those that began later.
  return new Map(map).set(key, value);
}

function without<Value>(
  map: ReadonlyMap<string, Value>,
  key: string | undefined,
): ReadonlyMap<string, Value> {
  if (key === undefined || !map.has(key)) return map;
  const rest = new Map(map);
  rest.delete(key);
  return rest;
}
