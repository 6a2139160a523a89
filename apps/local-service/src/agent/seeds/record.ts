/*
 * Plays scripted exchanges against a simulated clock and returns the events they would have left
 * behind, numbered from 1. The user's message of an exchange is stored first; then each answer
 * event goes through perform, moves the clock on, gets its turn data and is stored. Clock, turn
 * number and token count run on from one exchange to the next, so the exchanges must come in order
 * of time.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Language } from '../../operation.ts';
import { endsTurn } from '../events.ts';
import { perform, type ScenarioEvent } from '../scenario.ts';

/** A message of the user and what the agent did in answer. */
export interface Exchange {
  text: string;
  language: Language;
  answer: readonly ScenarioEvent[];
  /** How long after the exchange before it. */
  afterMs?: number;
}

export interface RecordOptions {
  session_id: string;
  project_id?: string;
  startMs: number;
}

/** The events that a session would hold if these exchanges had been played in it. */
export function recordHistory(
  exchanges: Iterable<Exchange>,
  { session_id, project_id, startMs }: RecordOptions,
): PersistedEvent[] {
  const events: PersistedEvent[] = [];
  let nowMs = startMs;
  let turn = 0;
  let turnStartMs = startMs;
  let context_tokens = 0;

  function store(type: string, payload: object, fields?: Partial<PersistedEvent>): void {
    const created_at = new Date(nowMs).toISOString();
    events.push({ session_id, seq: events.length + 1, type, payload, created_at, ...fields });
  }

  for (const { text, language, answer, afterMs = 0 } of exchanges) {
    nowMs += afterMs;
    const clientMsgId = `${session_id}-${events.length + 1}`;
    store('message', { role: 'user', text, clientMsgId }, { clientMsgId });
    for (const event of answer) {
      const runId = `${session_id}-${turn}`;
      // The same number that store gives below, since nothing is pushed in between; message_id
      // relies on that.
      const seq = events.length + 1;
      const { type, payload } = perform(event, {
        runId,
        language,
        nowMs,
        seq,
        projectId: project_id,
      });
      // The clock moves before the event is stored, so created_at includes the event's own delay.
      // An assistant text of 40 characters takes 300 + 40 * 3 = 420 ms and adds 10 tokens; an
      // explicit afterMs of 0 stays 0.
      nowMs += event.afterMs ?? 300;
      if (type === 'thinking' || (type === 'message' && payload.role === 'assistant')) {
        nowMs += type === 'thinking' ? payload.duration_ms : payload.text.length * 3;
        payload.turn = turn;
        payload.message_id = `${session_id}-m${seq}`;
        context_tokens += Math.ceil(payload.text.length / 4);
      } else if (type === 'status' && payload.status === 'turn_started') {
        turn += 1;
        turnStartMs = nowMs;
        payload.turn = turn;
      } else if (type === 'status' && endsTurn(payload)) {
        // The count sums up all turns so far and leaves out what the user wrote.
        Object.assign(payload, { turn, context_tokens });
        if (payload.status === 'turn_completed')
          payload.timing = { duration_ms: nowMs - turnStartMs };
      }
      store(type, payload, { run_id: runId });
    }
  }
  return events;
}
