/*
 * Turns calls such as `hear`, `say` and `callTool` into a numbered log of events. The caller sets
 * the time before it reports what happened then, and takes the log with `end`. Everything shares
 * one clock and at most one open turn, and each payload is redacted as it is added.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Redactor } from './redactor.ts';

export type TranscriptEvent = Omit<PersistedEvent, 'session_id'>;

export interface ToolAnswer {
  id: string;
  output: string;
  isFailed: boolean;
}

/**
 * Writes down a session of another tool as the log of a chat. A message of the user begins a turn.
 * Redacts event by event, so that a long session holds nothing else up.
 */
export function createTranscript({ redact }: Pick<Redactor, 'redact'>) {
  const events: TranscriptEvent[] = [];
  const tools = new Map<string, string>();
  let turn = 0;
  // Undefined while no turn is open; `beginTurn` and `endTurn` both go by it and do nothing when
  // called twice.
  let turnStartMs: number | undefined;
  let nowMs = 0;
  let lastMs = 0;

  function add(type: string, payload: object, atMs = nowMs): void {
    const created_at = new Date(atMs).toISOString();
    const place = { seq: events.length + 1, created_at, run_id: `run_${turn}` };
    events.push({ ...place, type, payload: redact(payload) });
  }

  function beginTurn(): void {
    if (turnStartMs !== undefined) return;
    turn += 1;
    turnStartMs = nowMs;
    add('status', { status: 'turn_started', turn });
  }

  function endTurn(atMs: number): void {
    if (turnStartMs === undefined) return;
    const timing = { duration_ms: atMs - turnStartMs };
    add('status', { status: 'turn_completed', turn, timing }, atMs);
    turnStartMs = undefined;
  }

  const newId = () => `import_${crypto.randomUUID()}`;

  return {
    /** When the next thing happened. Times never go back. */
    setTime(timestamp: string): void {
      // A time that can't be read counts as 0, so the clock stays where it was.
      lastMs = nowMs;
      nowMs = Math.max(nowMs, Date.parse(timestamp) || 0);
    },
    hear(text: string): void {
      // The clock already shows the new message, so the turn ends at the event before it. Begun at
      // 1 s, last answer at 5 s, next message at 60 s: the turn took 4 s, not 59.
      endTurn(lastMs);
      add('message', { role: 'user', text, clientMsgId: newId() });
      beginTurn();
    },
    say(text: string): void {
      beginTurn();
      add('message', { role: 'assistant', text, message_id: newId(), turn });
    },
    think(text: string): void {
      beginTurn();
      add('thinking', { text, duration_ms: nowMs - lastMs, message_id: newId(), turn });
    },
    callTool(id: string, tool: string, input: unknown): void {
      beginTurn();
      tools.set(id, tool);
      add('tool', { tool_call_id: id, tool, phase: 'started', input });
    },
    answerTool({ id, output, isFailed }: ToolAnswer): void {
      const tool = tools.get(id);
      // An answer bears only the id of its call. Without a known call there is no tool to name,
      // and it is dropped.
      if (tool === undefined) return;
      const phase = isFailed ? 'failed' : 'finished';
      add('tool', { tool_call_id: id, tool, phase, output });
    },
    end(): TranscriptEvent[] {
      endTurn(nowMs);
      return events;
    },
  };
}

export type Transcript = ReturnType<typeof createTranscript>;
