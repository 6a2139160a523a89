import { randomUUID } from 'node:crypto';
import type { EventPayloads, EventType } from '../agent/events.ts';
import { ImportFault, type ImportedEvent, type ImportedSession } from './imported.ts';

/** What a line may hold. Everything else in it is the tool's own business. */
interface Line {
  type?: string;
  /** Of a line with the type `summary`: a title. */
  summary?: string;
  sessionId?: string;
  timestamp?: string;
  /** Written by the tool, not by the user. */
  isMeta?: boolean;
  /** Part of a subagent's work. */
  isSidechain?: boolean;
  message?: { role?: string; content?: string | Block[] };
}

interface Block {
  type?: string;
  text?: string;
  thinking?: string;
  id?: string;
  name?: string;
  input?: { file_path?: string };
  tool_use_id?: string;
  content?: string | Block[];
  is_error?: boolean;
}

/** Reads a session as Claude Code records it: one JSON object a line, one for each message. */
export function readAgentLines(bytes: Buffer): ImportedSession {
  const lines = bytes.toString().split('\n').filter(Boolean).flatMap(parseLine);
  const transcript = createTranscript();
  for (const line of lines) {
    if (line.isMeta || line.isSidechain) continue;
    const { role, content = [] } = line.message ?? {};
    if (line.type !== role || (role !== 'user' && role !== 'assistant')) continue;
    transcript.setTime(line.timestamp);
    const blocks = typeof content === 'string' ? [{ type: 'text', text: content }] : content;
    if (role === 'user') transcript.hear(blocks);
    else transcript.answer(blocks);
  }
  const events = transcript.end();
  if (events.length === 0) throw new ImportFault('unsupported_format');
  return {
    source: 'claude_code',
    original_session_id: lines.find(({ sessionId }) => sessionId)?.sessionId,
    title: lines.findLast(({ type }) => type === 'summary')?.summary,
    harness: 'claude_code',
    events,
  };
}

/** The last line may be cut off: the tool was writing it. */
function parseLine(line: string): Line[] {
  try {
    const value = JSON.parse(line) as Line | null;
    return typeof value === 'object' && value ? [value] : [];
  } catch {
    return [];
  }
}

/** Puts the messages into turns, as a chat of this service has them. */
function createTranscript() {
  const events: ImportedEvent[] = [];
  const tools = new Map<string, string>();
  let nowMs = 0;
  let turn = 0;
  let turnStartMs: number | undefined;
  /** Of the message before. */
  let lastMs = 0;

  function add<Type extends EventType>(
    type: Type,
    payload: EventPayloads[Type],
    atMs = nowMs,
  ): void {
    const created_at = new Date(atMs).toISOString();
    events.push({ seq: events.length + 1, type, payload, created_at, run_id: `run_${turn}` });
  }

  function endTurn(): void {
    if (turnStartMs === undefined) return;
    const timing = { duration_ms: lastMs - turnStartMs };
    add('status', { status: 'turn_completed', turn, timing }, lastMs);
    turnStartMs = undefined;
  }

  function beginTurn(): void {
    if (turnStartMs !== undefined) return;
    turn += 1;
    turnStartMs = nowMs;
    add('status', { status: 'turn_started', turn });
  }

  return {
    setTime(timestamp = ''): void {
      lastMs = nowMs;
      nowMs = Math.max(nowMs, Date.parse(timestamp) || 0);
    },

    /** What came from the user's side: a message, or what tools have answered. */
    hear(blocks: readonly Block[]): void {
      for (const { type, tool_use_id: tool_call_id = '', content, is_error } of blocks) {
        if (type !== 'tool_result') continue;
        const phase = is_error ? 'failed' : 'finished';
        add('tool', {
          tool_call_id,
          tool: tools.get(tool_call_id) ?? '',
          phase,
          output: textOf(content),
        });
      }
      const text = readableText(textOf(blocks));
      if (text === '') return;
      endTurn();
      const clientMsgId = `import_${randomUUID()}`;
      add('message', { role: 'user', text, clientMsgId });
      beginTurn();
    },

    answer(blocks: readonly Block[]): void {
      beginTurn();
      for (const { type, text, thinking, id = '', name = '', input } of blocks) {
        const message_id = `import_${randomUUID()}`;
        if (type === 'text' && text) add('message', { role: 'assistant', text, message_id, turn });
        if (type === 'thinking' && thinking) {
          add('thinking', { text: thinking, duration_ms: nowMs - lastMs, message_id, turn });
        }
        if (type !== 'tool_use') continue;
        tools.set(id, name);
        const call = { tool_call_id: id, tool: name, phase: 'started', input } as const;
        add('tool', { ...call, ...(input?.file_path && { path: input.file_path }) });
      }
    },

    end(): ImportedEvent[] {
      lastMs = nowMs;
      endTurn();
      return events;
    },
  };
}

function textOf(content: string | readonly Block[] = []): string {
  if (typeof content === 'string') return content;
  return content.flatMap(({ type, text }) => (type === 'text' && text ? [text] : [])).join('\n\n');
}

/** A command as the user has typed it. What commands of the tool itself printed is no message. */
function readableText(text: string): string {
  const tag = (name: string) =>
    new RegExp(`<command-${name}>([^<]*)`).exec(text)?.[1]?.trim().replace(/^\//, '');
  const command = tag('name');
  if (command) return `/${command} ${tag('args') ?? ''}`.trim();
  return text.startsWith('<local-command-') ? '' : text;
}
