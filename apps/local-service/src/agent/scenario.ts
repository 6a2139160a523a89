import type { ToolPayload } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Language } from '../operation.ts';
import type {
  Decision,
  EventPayloads,
  EventType,
  MessagePayload,
  StatusPayload,
  ThinkingPayload,
} from './events.ts';

/**
 * What the agent does in answer to a message: a list of the events that the session stores, with
 * the pause before each. Three things happen by themselves: answers and thinking are streamed
 * before they are stored, an approval holds the events behind it until the user has answered,
 * and a turn that is still open at the end is completed.
 */
export type Scenario = Script | ((signal: AbortSignal) => Script);

type Script = Iterable<ScenarioEvent> | AsyncIterable<ScenarioEvent>;

/** Begins a scenario. What it does elsewhere ends when the signal aborts. */
export function scriptOf(scenario: Scenario, signal: AbortSignal): Script {
  return typeof scenario === 'function' ? scenario(signal) : scenario;
}

export type ScenarioEvent = {
  [Type in EventType]: {
    type: Type;
    payload: Scripted<EventPayloads[Type]>;
    afterMs?: number;
    /** Plays it only when the latest approval was answered this way. */
    when?: Decision;
    /** Changes of the session's record that come with it. */
    session?: Partial<Session>;
    /** Starts another session before it, from then on `CHILD_ID` in the scenario's texts. */
    spawns?: Spawn;
    /** Attaches charts that the agent draws from these numbers. */
    charts?: Record<string, readonly number[]>;
  };
}[EventType];

export interface Spawn {
  title: TextPair;
  prompt: TextPair;
  scenario: readonly ScenarioEvent[];
}

/** A text in both languages; the user's message decides which one is played. */
export interface TextPair {
  zh: string;
  en: string;
}

/**
 * A payload as a scenario writes it: with texts in both languages, ids that need to be unique in
 * the scenario only, and times as `fromNow` gives them.
 */
export type Scripted<T> = T extends string
  ? string extends T
    ? T | TextPair
    : T
  : T extends readonly (infer Item)[]
    ? Scripted<Item>[]
    : T extends object
      ? { [Key in keyof T]: Scripted<T[Key]> }
      : T;

/** What only the run of a scenario knows. */
export interface Cast {
  runId: string;
  language: Language;
  nowMs: number;
  /** The one that the event takes. A negative seq in a payload counts back from it. */
  seq: number;
  projectId?: string;
  /** The session that the agent has started last. */
  childId?: string;
}

/** Stand in a scenario's texts for what only its run knows. */
export const RUN_ID = '⟦run⟧';
export const CHILD_ID = '⟦child⟧';
export const PROJECT_ID = '⟦project⟧';

/** A time some milliseconds after the event that names it; before it when negative. */
export function fromNow(ms: number): string {
  return `⟦now${ms < 0 ? '' : '+'}${ms}⟧`;
}

/** An event as the session stores it. */
export type PlayedEvent = {
  [Type in EventType]: { type: Type; payload: EventPayloads[Type] };
}[EventType];

/** The changes of the session's record that come with an event. */
export function performChanges({ session = {} }: ScenarioEvent, cast: Cast): Partial<Session> {
  const { pause_detail } = session;
  if (!pause_detail?.resets_at) return session;
  const resets_at = fillIn(pause_detail.resets_at, cast);
  return { ...session, pause_detail: { ...pause_detail, resets_at } };
}

const ID_FIELDS: ReadonlySet<string> = new Set([
  'message_id',
  'tool_call_id',
  'parent_tool_use_id',
  'step_id',
  'plan_id',
  'source_tool_call_id',
  'approval_id',
  'task_id',
]);

const SEQ_FIELDS: ReadonlySet<string> = new Set(['seq', 'undo_of_seq']);

export function perform({ type, payload }: ScenarioEvent, cast: Cast): PlayedEvent {
  const played: unknown = JSON.parse(JSON.stringify(payload), (key, value: unknown) => {
    if (isTextPair(value)) return value[cast.language];
    if (SEQ_FIELDS.has(key) && Number(value) < 0) return cast.seq + Number(value);
    if (typeof value !== 'string') return value;
    return ID_FIELDS.has(key) ? `${value}-${cast.runId}` : fillIn(value, cast);
  });
  return { type, payload: played } as PlayedEvent;
}

function isTextPair(value: unknown): value is TextPair {
  return typeof value === 'object' && value !== null && 'zh' in value && 'en' in value;
}

function fillIn(text: string, { runId, nowMs, projectId = 'none', childId = '' }: Cast): string {
  return text
    .replaceAll(RUN_ID, runId)
    .replaceAll(CHILD_ID, childId)
    .replaceAll(PROJECT_ID, projectId)
    .replaceAll(/⟦now([+-]\d+)⟧/g, (_, ms: string) => new Date(nowMs + Number(ms)).toISOString());
}

// Shorthands for the events that nearly every scenario has.

/** A turn from its start on. Calls of tools come as lists of their own. */
export function turn(...events: (ScenarioEvent | ScenarioEvent[])[]): ScenarioEvent[] {
  return [status({ status: 'turn_started' }), ...events.flat()];
}

/** Plays these only when the user has answered the approval before them this way. */
export function ifAnswered(
  when: Decision,
  ...events: (ScenarioEvent | ScenarioEvent[])[]
): ScenarioEvent[] {
  return events.flat().map((event) => ({ ...event, when }));
}

export function think(
  text: ThinkingPayload['text'] | TextPair,
  duration_ms: number,
  fields: Partial<ThinkingPayload> = {},
): ScenarioEvent {
  return { type: 'thinking', payload: { text, duration_ms, ...fields } };
}

export function say(text: string | TextPair, fields: Partial<MessagePayload> = {}): ScenarioEvent {
  return { type: 'message', payload: { role: 'assistant', text, ...fields } };
}

export function status(
  payload: Scripted<StatusPayload>,
  rest: { afterMs?: number; session?: Partial<Session> } = {},
): ScenarioEvent {
  return { type: 'status', payload, ...rest };
}

/** A tool call that ends well: its start, and `ms` later its output. */
export function call(
  tool_call_id: string,
  tool: string,
  input: Scripted<unknown>,
  output: unknown,
  { ms = 500, ...fields }: Partial<ToolPayload> & { ms?: number } = {},
): ScenarioEvent[] {
  return [
    { type: 'tool', payload: { tool_call_id, tool, phase: 'started', input, ...fields } },
    { type: 'tool', payload: { tool_call_id, tool, phase: 'finished', output }, afterMs: ms },
  ];
}
