import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent } from '../domain/events/sessionEvent.ts';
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
} from '../domain/events/streamEvent.ts';
import { isTurnEndStatus } from '../domain/events/turnEnd.ts';
import { lookUp } from '../lookUp.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface StreamingStoreState {
  /** A session has an entry only while something of it streams. */
  readonly bySession: Readonly<Record<string, StreamingState>>;
  readonly queueBySession: Readonly<Record<string, QueueSnapshot>>;
}

/** What the agent is writing: text that no stored event carries yet. */
export interface StreamingState {
  /** The seq of the latest `turn_started` as text; empty before the first. */
  readonly turnId: string;
  readonly answers: Readonly<Record<string, StreamingAnswer>>;
  readonly thinking: Readonly<Record<string, StreamingThinking>>;
  /** The keys of both, each once, in the order in which they appeared. */
  readonly order: readonly string[];
}

export interface StreamingAnswer extends StreamedAnswer {
  readonly messageId: string;
}

export interface StreamingThinking extends StreamedThought {
  readonly messageId: string;
  readonly startedAt: number;
}

export type QueueSnapshot = Readonly<MessageQueue>;

/** What one subscription of a session knows to be stored, so that late updates change nothing. */
export interface StreamingTracker {
  readonly doneAnswers: Set<string>;
  readonly doneThinking: Set<string>;
  turnId: string;
}

export function createStreamingStore(): Store<StreamingStoreState> {
  return createStore<StreamingStoreState>({ bySession: {}, queueBySession: {} });
}

export function createStreamingTracker(): StreamingTracker {
  return { doneAnswers: new Set(), doneThinking: new Set(), turnId: '' };
}

/**
 * Takes in a batch of a session's events: first the newly stored ones in seq order, then the
 * streamed ones as they came. `nowMs` is the time of day.
 */
export function applyStreamingEvents(
  store: Store<StreamingStoreState>,
  sessionId: string,
  tracker: StreamingTracker,
  persisted: readonly PersistedEvent[],
  streamed: readonly { type: string; payload?: unknown }[],
  nowMs: number,
): void {
  const { bySession, queueBySession } = store.getState();
  const edit = editState(lookUp(bySession, sessionId), tracker);
  let queue = lookUp(queueBySession, sessionId);

  for (const event of persisted as readonly SessionEvent[]) settle(edit, tracker, event);
  for (const event of streamed as readonly StreamEvent[]) {
    if (event.type === 'thinking' && event.payload) {
      streamThinking(edit, tracker, event.payload, nowMs);
    } else if (event.type === 'message' && event.payload) {
      streamAnswer(edit, tracker, event.payload);
    } else if (event.type === 'status' && event.payload?.status === 'queue_changed') {
      queue = event.payload.queue ? { ...event.payload.queue } : queue;
    }
  }

  store.setState({
    bySession: withState(bySession, sessionId, edit.state()),
    queueBySession: queue ? withEntry(queueBySession, sessionId, queue) : queueBySession,
  });
}

/**
 * Removes what is stored by now and, when the current turn's number is given, the answers that
 * other turns streamed without an id.
 */
export function pruneStreaming(
  store: Store<StreamingStoreState>,
  sessionId: string,
  tracker: StreamingTracker,
  turn: number | undefined,
): void {
  const { bySession } = store.getState();
  const held = lookUp(bySession, sessionId);
  if (!held) return;

  const edit = editState(held, tracker);
  for (const key of held.order) {
    const keyTurn = /^turn-(\d+)-/.exec(key)?.[1];
    const isOfOtherTurn = turn !== undefined && keyTurn !== undefined && Number(keyTurn) !== turn;
    if (tracker.doneAnswers.has(key) || isOfOtherTurn) edit.remove('answers', key);
    if (tracker.doneThinking.has(key)) edit.remove('thinking', key);
  }
  store.setState({ bySession: withState(bySession, sessionId, edit.state()) });
}

export function removeSessionStreaming(store: Store<StreamingStoreState>, sessionId: string): void {
  store.setState(({ bySession, queueBySession }) => ({
    bySession: withoutEntry(bySession, sessionId),
    queueBySession: withoutEntry(queueBySession, sessionId),
  }));
}

export function selectQueue(sessionId: string) {
  return (state: StreamingStoreState): QueueSnapshot | undefined =>
    lookUp(state.queueBySession, sessionId);
}

/** A stored event takes the place of what streamed for it. */
function settle(edit: StateEdit, tracker: StreamingTracker, event: SessionEvent): void {
  const { type, payload } = event;
  if (type === 'message' && payload) {
    if (payload.message_id) tracker.doneAnswers.add(payload.message_id);
    edit.remove('answers', answerKey(payload));
  } else if (type === 'thinking' && payload?.message_id) {
    tracker.doneThinking.add(payload.message_id);
    edit.remove('thinking', payload.message_id);
  } else if (type === 'status' && payload?.status === 'turn_started') {
    tracker.turnId = String(event.seq);
    edit.setTurn(tracker.turnId);
  } else if (type === 'status' && isTurnEndStatus(payload?.status)) {
    edit.clear();
  }
}

function streamAnswer(edit: StateEdit, tracker: StreamingTracker, update: MessageUpdate): void {
  const key = answerKey(update);
  if (update.role !== 'assistant' || tracker.doneAnswers.has(key)) return;

  const held = edit.state()?.answers[key];
  const answer = grownAnswer(held, update);
  if (held?.text !== answer.text) edit.set('answers', key, { messageId: key, ...answer });
}

function streamThinking(
  edit: StateEdit,
  tracker: StreamingTracker,
  update: ThinkingUpdate,
  nowMs: number,
): void {
  const { message_id: messageId } = update;
  if (!messageId || tracker.doneThinking.has(messageId)) return;

  const held = edit.state()?.thinking[messageId];
  const thinking = grownThought<StreamingThinking>(
    held ?? { messageId, text: '', startedAt: nowMs },
    update,
  );
  const isSame =
    held?.text === thinking.text &&
    held.ended === thinking.ended &&
    held.durationMs === thinking.durationMs;
  if (!isSame) edit.set('thinking', messageId, thinking);
}

function withState(
  bySession: StreamingStoreState['bySession'],
  sessionId: string,
  state: StreamingState | undefined,
): StreamingStoreState['bySession'] {
  return state?.order.length
    ? withEntry(bySession, sessionId, state)
    : withoutEntry(bySession, sessionId);
}

type StateEdit = ReturnType<typeof editState>;

/**
 * A session's state while one batch changes it. Updates come many times a second, so the state is
 * copied before the first change and never again.
 */
function editState(held: StreamingState | undefined, tracker: StreamingTracker) {
  let state = held;
  let copy: Writable | undefined;

  function writable(): Writable {
    copy ??= {
      turnId: state?.turnId ?? tracker.turnId,
      answers: { ...state?.answers },
      thinking: { ...state?.thinking },
      order: [...(state?.order ?? [])],
    };
    state = copy;
    return copy;
  }

  return {
    state: () => state,

    set<Kind extends keyof Parts>(kind: Kind, key: string, part: Parts[Kind]): void {
      const next = writable();
      next[kind][key] = part;
      if (!next.order.includes(key)) next.order.push(key);
    },

    remove(kind: keyof Parts, key: string): void {
      if (!state?.[kind][key]) return;
      const next = writable();
      delete next[kind][key];
      if (!next.answers[key] && !next.thinking[key]) {
        next.order = next.order.filter((other) => other !== key);
      }
    },

    setTurn(turnId: string): void {
      if (state && state.turnId !== turnId) writable().turnId = turnId;
    },

    clear(): void {
      state = undefined;
      copy = undefined;
    },
  };
}

interface Parts {
  answers: StreamingAnswer;
  thinking: StreamingThinking;
}

type Writable = { turnId: string; order: string[] } & {
  [Kind in keyof Parts]: Record<string, Parts[Kind]>;
};
