import type { SessionLog } from '../sessionLog.ts';
import type { MessagePayload, ThinkingPayload } from './events.ts';

interface StreamOptions {
  log: SessionLog;
  wait: (ms: number) => Promise<void>;
}

const PIECE_LENGTH = 12;
const PIECE_MS = 35;

/** Sends an answer piece by piece, as the model writes it. It is stored afterwards. */
export async function streamAnswer(
  { role, message_id, turn, text, parent_tool_use_id }: MessagePayload,
  { log, wait }: StreamOptions,
): Promise<void> {
  for await (const piece of writePieces(text, wait)) {
    log.broadcast('message', {
      role,
      message_id,
      turn,
      text: piece,
      delta: true,
      parent_tool_use_id,
    });
  }
}

/** A text piece by piece, as the model writes it. */
export async function* writePieces(
  text: string,
  wait: StreamOptions['wait'],
): AsyncGenerator<string> {
  for (const piece of piecesOf(text, PIECE_LENGTH)) {
    await wait(PIECE_MS);
    yield piece;
  }
}

/** Spreads the thinking over its duration and says when it has ended. */
export async function streamThinking(
  { message_id, turn, text, duration_ms, summary_only, parent_tool_use_id }: ThinkingPayload,
  { log, wait }: StreamOptions,
): Promise<void> {
  const pieces = piecesOf(text, PIECE_LENGTH);
  for (const piece of pieces) {
    log.broadcast('thinking', {
      message_id,
      turn,
      text: piece,
      delta: true,
      summary_only,
      parent_tool_use_id,
    });
    await wait(duration_ms / pieces.length);
  }
  log.broadcast('thinking', { message_id, ended: true, duration_ms });
}

/** Cuts between characters, never inside one. An empty text is one empty piece. */
function piecesOf(text: string, length: number): string[] {
  return text.match(new RegExp(`[^]{1,${length}}`, 'gu')) ?? [''];
}
