/*
 * Keeps the side chats in one map and plays at most one answer at a time in each. `send` records a
 * turn, makes it the chat's `current` answer and returns at once; `play` then goes through the
 * parts from `answerAside`, growing the stored turn and sending each step to the user as a
 * numbered event. An answer that finishes, fails or is stopped leaves through `end`, which clears
 * `current` and sends the last event. A chat that is forgotten is cut off without one. Callers get
 * copies of turns, never the ones being written.
 */
import { randomUUID } from 'node:crypto';
import type {
  SendSideChatMessageRequest,
  SideChat,
  SideChatEvent,
  SideChatTurn,
} from '@qd/contracts/sideChat.ts';
import { ServiceError } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import { createProjectFiles } from './projectFiles.ts';
import { answerAside, type AnswerPart } from './sideAnswers.ts';
import { writePieces } from './streaming.ts';

/**
 * The temporary chats beside sessions. They are kept in memory alone, so a restart ends them all,
 * as does an hour without a word.
 */
export interface SideChats {
  /** The page that names itself by `clientRef` gets the chat that it has already. */
  open: (log: SessionLog, userId: string, clientRef: string) => SideChat;
  get: (chatId: string, userId: string) => SideChat;
  /**
   * Returns before the answer has begun; the rest arrives as `side_chat.event` notices. With
   * `retry`, a known message is answered again under the same turn id.
   */
  send: (message: SendSideChatMessageRequest, userId: string) => SideChatTurn;
  /** Ends the turn with what there is of its answer. */
  stop: (chatId: string, turnId: string, userId: string) => SideChat;
  close: (chatId: string, userId: string) => void;
  /** Forgets every chat, as an hour without a word would. */
  expireAll: () => void;
}

export interface SideChatsOptions {
  state: ServiceState;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
  /** The length of the pauses inside an answer: 1 is lifelike, 0 leaves them out. */
  pace?: number;
  /** Hears of what made an answer fail. */
  report: (error: unknown) => void;
}

interface Chat {
  id: string;
  userId: string;
  clientRef: string;
  log: SessionLog;
  turns: SideChatTurn[];
  /**
   * When the chat was last used, in milliseconds on the clock of `state.now`. The hour counts from
   * here.
   */
  usedMs: number;
  /** The answer that is being given. */
  current?: Answer;
}

interface Answer {
  turn: SideChatTurn;
  abort: AbortController;
  /** Numbers the event and sends it. One that is lost takes its number with it. */
  tell: (event: News, isLost?: boolean) => void;
}

type News = Omit<SideChatEvent, 'side_chat_id' | 'turn_id' | 'attempt' | 'seq'>;

/**
 * Counted for each user across all sessions, not for each session.
 */
const MAX_OPEN = 20;
const KEPT_MS = 60 * 60_000;

export function createSideChats({ state, sleep, pace = 1, report }: SideChatsOptions): SideChats {
  const chats = new Map<string, Chat>();

  function open(log: SessionLog, userId: string, clientRef: string): SideChat {
    // `isKept` deletes what has expired, so this filter also clears the user's old chats before
    // they are counted. It walks a copy of the map's values.
    const own = [...chats.values()].filter((chat) => chat.userId === userId && isKept(chat));
    const known = own.find((chat) => chat.log === log && chat.clientRef === clientRef);
    if (known) return recordOf(known);
    if (own.length >= MAX_OPEN) {
      throw new ServiceError('LIMIT_EXCEEDED', undefined, { reason: 'side_chat_limit' });
    }
    const id = `sc_${randomUUID()}`;
    const chat: Chat = { id, userId, clientRef, log, turns: [], usedMs: state.now() };
    chats.set(id, chat);
    return recordOf(chat);
  }

  function chatOf(chatId: string, userId: string): Chat {
    const chat = chats.get(chatId);
    // A chat that is unknown, expired or somebody else's gives the same error, so a caller can't
    // tell which it was. The user is compared first, so a stranger's request neither expires the
    // chat nor renews its hour.
    if (chat?.userId !== userId || !isKept(chat)) {
      throw new ServiceError('NOT_FOUND', undefined, { reason: 'side_chat_expired' });
    }
    chat.usedMs = state.now();
    return chat;
  }

  function isKept(chat: Chat): boolean {
    // No timer runs; a chat expires when it is next looked at. One used at 0 is kept at 3,599,999
    // ms and forgotten at 3,600,000.
    if (state.now() - chat.usedMs < KEPT_MS) return true;
    forget(chat);
    return false;
  }

  function forget(chat: Chat): void {
    chat.current?.abort.abort();
    chats.delete(chat.id);
  }

  function send(message: SendSideChatMessageRequest, userId: string): SideChatTurn {
    const { side_chat_id, client_msg_id, text, retry } = message;
    const chat = chatOf(side_chat_id, userId);
    const known = chat.turns.find((turn) => turn.client_msg_id === client_msg_id);
    // Comes before the check for a busy chat, so a client that repeats a message gets its turn
    // back even while that is being answered.
    if (known && !retry) return copyOf(known);
    if (chat.current) {
      throw new ServiceError('CONFLICT', undefined, { reason: 'side_chat_busy' });
    }
    const turn: SideChatTurn = {
      turn_id: known?.turn_id ?? `sct_${randomUUID()}`,
      client_msg_id,
      attempt: (known?.attempt ?? 0) + 1,
      state: 'queued',
      input: text,
    };
    // A new attempt takes the old one's place in the list and starts without its output and steps.
    if (known) chat.turns = chat.turns.map((other) => (other === known ? turn : other));
    else chat.turns.push(turn);
    chat.current = { turn, abort: new AbortController(), tell: tellerOf(chat, turn) };
    // `play` pauses before it changes the turn, so the copy returned below still says `queued`. It
    // handles its own errors, hence no waiting here.
    void play(chat, chat.current, message);
    return copyOf(turn);
  }

  function tellerOf({ id, userId, log }: Chat, { turn_id, attempt }: SideChatTurn): Answer['tell'] {
    let seq = 0;
    return (event, isLost = false) => {
      const payload: SideChatEvent = { side_chat_id: id, turn_id, attempt, seq, ...event };
      // Moves on for a lost event too, which leaves a gap: 0, 1, 3 tells the client that 2 is
      // missing.
      seq += 1;
      if (!isLost) state.notifyUser(userId, 'side_chat.event', payload, log.session.session_id);
    };
  }

  async function play(
    chat: Chat,
    { turn, abort: { signal }, tell }: Answer,
    { text, history }: SendSideChatMessageRequest,
  ): Promise<void> {
    const { log } = chat;
    const project = state.projects.get(log.session.project_id ?? '');
    const files = project && createProjectFiles(project.localDir);
    try {
      await wait(300);
      turn.state = 'streaming';
      tell({ kind: 'started' });
      for await (const part of answerAside({ text, history, attempt: turn.attempt, log, files })) {
        await wait(200);
        if (part.kind === 'failed') return end(chat, part);
        await playPart(part);
      }
      // The answer may have been stopped after its last pause. `end` acts on whatever is current,
      // so going on from here could end a newer answer in the same chat.
      signal.throwIfAborted();
      end(chat, { kind: 'completed', text: turn.output });
    } catch (error) {
      if (signal.aborted) return;
      // What went wrong may name folders of this machine, so it stays here.
      report(error);
      end(chat, { kind: 'failed', error_code: 'internal' });
    }

    async function playPart(part: Exclude<AnswerPart, { kind: 'failed' }>): Promise<void> {
      switch (part.kind) {
        case 'pause':
          return wait(part.ms);
        case 'tool':
          // A new array rather than a push: copies handed out earlier share the old one and would
          // change with it.
          turn.tool_steps = [...(turn.tool_steps ?? []), part.tool_summary];
          return tell(part);
        case 'text':
          for await (const piece of writePieces(part.text, wait)) {
            // The output grows even when the piece is lost on its way, so the stored turn and the
            // final event hold the full text.
            turn.output = (turn.output ?? '') + piece;
            tell({ kind: 'delta', text: piece }, part.isLost);
          }
          return undefined;
        default:
          return part satisfies never;
      }
    }

    async function wait(ms: number): Promise<void> {
      // Checked even at pace 0, where no sleep would notice the abort.
      signal.throwIfAborted();
      if (pace > 0) await sleep(ms * pace, signal);
    }
  }

  function end(chat: Chat, news: News & { kind: 'completed' | 'stopped' | 'failed' }): void {
    if (!chat.current) return;
    const { turn, abort, tell } = chat.current;
    const { kind, error_code } = news;
    // Cleared before the news goes out, so whoever reacts to it by sending the next message isn't
    // refused as busy.
    chat.current = undefined;
    abort.abort();
    Object.assign(turn, { state: kind, error_code });
    tell(news);
  }

  return {
    open,
    get: (chatId, userId) => recordOf(chatOf(chatId, userId)),
    send,
    stop(chatId, turnId, userId) {
      const chat = chatOf(chatId, userId);
      const turn = chat.current?.turn;
      // A turn that has already ended, or an unknown id, changes nothing; the caller just gets the
      // chat as it is.
      if (turn?.turn_id === turnId) end(chat, { kind: 'stopped', text: turn.output });
      return recordOf(chat);
    },
    close(chatId, userId) {
      const chat = chats.get(chatId);
      // Unlike the other calls, closing a chat that is gone or belongs to somebody else passes
      // silently.
      if (chat?.userId === userId) forget(chat);
    },
    expireAll() {
      for (const chat of chats.values()) forget(chat);
    },
  };
}

function recordOf({ id, log, turns }: Chat): SideChat {
  return {
    side_chat_id: id,
    tool_policy: log.session.project_id ? 'read_only' : 'none',
    turns: turns.map(copyOf),
  };
}

/** Turns change while they are answered; what was handed out must not. */
function copyOf(turn: SideChatTurn): SideChatTurn {
  // The copy is shallow, which is enough as long as a turn's arrays are replaced and not changed
  // in place.
  return { ...turn };
}
