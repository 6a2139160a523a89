/** A short chat beside a session that leaves the session's own log alone. */
export interface SideChat {
  side_chat_id: string;
  /** `read_only` when it may read files and search code. */
  tool_policy: 'read_only' | 'none';
  /** Oldest first. */
  turns?: SideChatTurn[];
}

/** A question and its answer. */
export interface SideChatTurn {
  turn_id: string;
  client_msg_id: string;
  /** From 1; higher when the same question is answered again. */
  attempt: number;
  state: 'queued' | 'streaming' | 'completed' | 'stopped' | 'failed';
  input: string;
  /** The answer so far. */
  output?: string;
  /** What each tool call did. */
  tool_steps?: string[];
  usage?: unknown;
  error_code?: string;
  error_message?: string;
}

/** A piece of an answer: the payload of the user event `side_chat.event`. */
export interface SideChatEvent {
  side_chat_id: string;
  turn_id: string;
  attempt: number;
  /** From 0 in each attempt. */
  seq: number;
  kind: 'started' | 'delta' | 'tool' | 'completed' | 'stopped' | 'failed';
  /** The next piece of the answer; the whole answer at its end. */
  text?: string;
  tool_name?: string;
  tool_summary?: string;
  tool_denied?: boolean;
  usage?: unknown;
  error_code?: string;
  error_message?: string;
}

export interface SendSideChatMessageRequest {
  side_chat_id: string;
  client_msg_id: string;
  text: string;
  history?: { role: 'user' | 'assistant'; text: string }[];
  /** Asks for another answer to a turn that the service knows. */
  retry?: boolean;
}
