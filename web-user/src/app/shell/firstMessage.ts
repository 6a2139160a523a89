import type { Attachment } from '@qd/contracts/events.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { randomUuid } from '../platform/auth/deviceId.ts';

/** A task's first message on its way from the page that created the session to the session's own. */
export interface FirstMessage {
  text: string;
  /** When the user pressed send. */
  sentAt?: number;
  attachments?: readonly Attachment[];
  clientMsgId?: string;
  /** What the user wrote while the session was being created. */
  followUps?: readonly Pick<FirstMessage, 'text' | 'attachments' | 'clientMsgId'>[];
}

interface FirstMessageStash extends FirstMessage {
  sessionId: string;
}

const KEY_PREFIX = 'qd.firstMsg:';

/** Those that the page's session storage has no room for. They don't outlive a reload. */
const unstored = new Map<string, FirstMessageStash>();

/** Keeps the message for the session's page. Returns the token under which that finds it. */
export function stashFirstMessage(sessionId: string, message: FirstMessage): string {
  const token = randomUuid();
  const stash = { sessionId, ...firstMessageRecord(message) };
  try {
    sessionStorage.setItem(KEY_PREFIX + token, JSON.stringify(stash));
  } catch {
    unstored.set(token, stash);
  }
  return token;
}

/** Gives the message once, and to its own session alone. */
export function takeFirstMessage(
  token: string | undefined,
  sessionId: string,
): FirstMessage | null {
  const message = peekFirstMessage(token, sessionId);
  if (!token || !message) return null;
  unstored.delete(token);
  try {
    sessionStorage.removeItem(KEY_PREFIX + token);
  } catch {
    // A page without storage had it in memory alone.
  }
  return message;
}

export function peekFirstMessage(
  token: string | undefined,
  sessionId: string,
): FirstMessage | null {
  if (!token) return null;
  const stash = readStash(token) ?? unstored.get(token);
  return stash?.sessionId === sessionId ? firstMessageRecord(stash) : null;
}

function readStash(token: string): FirstMessageStash | undefined {
  try {
    const stored = parseJson(sessionStorage.getItem(KEY_PREFIX + token) ?? '');
    return isRecord(stored) ? (stored as unknown as FirstMessageStash) : undefined;
  } catch {
    return undefined;
  }
}

/** The message as it is stored: without empty parts, and without anything else. */
function firstMessageRecord({
  text,
  sentAt,
  attachments,
  clientMsgId,
  followUps,
}: FirstMessage): FirstMessage {
  return {
    text,
    ...(sentAt !== undefined && { sentAt }),
    ...(attachments?.length && { attachments }),
    ...(clientMsgId && { clientMsgId }),
    ...(followUps?.length && { followUps }),
  };
}
