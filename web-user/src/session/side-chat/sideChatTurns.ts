import type {
  SendSideChatMessageRequest,
  SideChatEvent,
  SideChatTurn as SentTurn,
} from '@qd/contracts/sideChat.ts';
import { translate } from '#kit/text/language.ts';
import { sideChatTexts } from './sideChatTexts.ts';

// How the service's events become the turns of a side chat. They may be late, doubled, in the wrong
// order or missing. Whatever they were, a turn ends with the service's own text.

export interface SideChatTurn extends SentTurn {
  /** What is known of the steps in `tool_steps`. */
  tools?: SideChatToolStep[];
}

export interface SideChatToolStep {
  summary: string;
  /** The tool's. */
  name?: string;
  /** The side chat may not use it. */
  denied?: boolean;
}

/** How far the events of one turn have been taken in. */
export interface SideChatCursor {
  turn_id: string;
  attempt: number;
  /** -1 before the first. */
  last_seq: number;
  finished: boolean;
}

/** The turn as one that the service hasn't named yet. */
const LOCAL_ID = 'local:';
const MAX_HISTORY = 100;

export function newSideChatTurn(client_msg_id: string, input: string): SideChatTurn {
  return { turn_id: LOCAL_ID + client_msg_id, client_msg_id, state: 'queued', attempt: 1, input };
}

/** The service hasn't taken it yet, as far as is known. */
export function isLocalTurn({ turn_id }: SideChatTurn): boolean {
  return turn_id.startsWith(LOCAL_ID);
}

export function isSideChatTurnActive(turn: SideChatTurn | undefined): boolean {
  return turn?.state === 'queued' || turn?.state === 'streaming';
}

/** The cursor of a turn of which no event was seen yet. */
export function cursorOf(turn: SideChatTurn): SideChatCursor {
  const { turn_id, attempt } = turn;
  return { turn_id, attempt, last_seq: -1, finished: !isSideChatTurnActive(turn) };
}

/** `resync`: it counts, but others before it are missing. */
export function classifySideChatEvent(
  cursor: SideChatCursor | null,
  { turn_id, attempt, seq }: SideChatEvent,
): 'accept' | 'drop' | 'resync' {
  if (cursor?.turn_id !== turn_id || attempt < cursor.attempt) return 'drop';
  if (attempt > cursor.attempt) return seq > 0 ? 'resync' : 'accept';
  if (cursor.finished || seq <= cursor.last_seq) return 'drop';
  return seq > cursor.last_seq + 1 ? 'resync' : 'accept';
}

export function advanceSideChatCursor(
  { turn_id, attempt, last_seq }: SideChatCursor,
  event: SideChatEvent,
): SideChatCursor {
  const before = event.attempt > attempt ? -1 : last_seq;
  return {
    turn_id,
    attempt: event.attempt,
    last_seq: Math.max(event.seq, before),
    finished: isEnd(event),
  };
}

export function isEnd({ kind }: SideChatEvent): boolean {
  return kind === 'completed' || kind === 'failed' || kind === 'stopped';
}

export function applySideChatEvent(given: SideChatTurn, event: SideChatEvent): SideChatTurn {
  const turn = event.attempt > given.attempt ? restarted(given, event.attempt) : given;
  const { text } = event;
  switch (event.kind) {
    case 'started':
      return { ...turn, state: 'streaming' };
    case 'delta':
      return { ...turn, state: 'streaming', output: (turn.output ?? '') + (text ?? '') };
    case 'tool': {
      const step = toolStep(event);
      return {
        ...turn,
        state: 'streaming',
        tools: [...sideChatTurnSteps(turn), step],
        tool_steps: [...(turn.tool_steps ?? []), step.summary],
      };
    }
    case 'completed':
    case 'stopped':
      return {
        ...turn,
        state: event.kind,
        ...(text !== undefined && { output: text }),
        ...(event.usage !== undefined && { usage: event.usage }),
      };
    case 'failed': {
      const { error_code, error_message } = event;
      return {
        ...turn,
        state: 'failed',
        ...(error_code && { error_code }),
        ...(error_message && { error_message }),
      };
    }
    default:
      // A newer service may tell more.
      return given;
  }
}

function toolStep({ tool_name, tool_summary, tool_denied }: SideChatEvent): SideChatToolStep {
  return {
    summary: tool_summary || tool_name || translate(sideChatTexts.toolCall),
    ...(tool_name && { name: tool_name }),
    ...(tool_denied && { denied: true }),
  };
}

/** The turn as it begins another attempt, with nothing of the one before. */
function restarted({ turn_id, client_msg_id, input }: SideChatTurn, attempt: number): SideChatTurn {
  return { turn_id, client_msg_id, input, attempt, state: 'queued', output: '', tools: [] };
}

/** The turn with what the service says of it, unless that is older than what is here. */
export function mergeSideChatTurn(local: SideChatTurn, server: SentTurn | undefined): SideChatTurn {
  if (server?.turn_id !== local.turn_id || server.attempt < local.attempt) return local;
  const isSameAttempt = server.attempt === local.attempt;
  // The answer was written before the end that an event has told of since.
  if (isSameAttempt && isSideChatTurnActive(server) && !isSideChatTurnActive(local)) return local;

  const known = isSameAttempt ? sideChatTurnSteps(local) : [];
  const steps = server.tool_steps ?? [];
  return {
    ...(isSameAttempt ? local : restarted(local, server.attempt)),
    ...server,
    tools: steps.map((summary, index) => {
      const step = known[index];
      return step?.summary === summary ? step : { summary };
    }),
  };
}

/** The turn as the service has just taken it, for a first answer or another one. */
export function acceptedTurn(sent: SideChatTurn, answer: SentTurn): SideChatTurn {
  const isFresh = answer.attempt > sent.attempt || isLocalTurn(sent);
  const base = isFresh ? restarted(sent, answer.attempt) : sent;
  const tools = isFresh ? (answer.tool_steps ?? []).map((summary) => ({ summary })) : sent.tools;
  return { ...base, ...answer, input: answer.input ?? sent.input, tools };
}

export function sideChatTurnSteps({ tools, tool_steps = [] }: SideChatTurn): SideChatToolStep[] {
  return tools ?? tool_steps.map((summary) => ({ summary }));
}

/** What has been said, for the service, which keeps no more of a side chat than it must. */
export function sideChatHistory(
  turns: readonly SideChatTurn[],
): NonNullable<SendSideChatMessageRequest['history']> {
  return turns
    .flatMap(({ input, output, state }) => {
      const isAnswer = state === 'completed' || state === 'stopped';
      return [
        ...(input ? [{ role: 'user' as const, text: input }] : []),
        ...(output && isAnswer ? [{ role: 'assistant' as const, text: output }] : []),
      ];
    })
    .slice(-MAX_HISTORY);
}
