import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { cutText } from '@qd/core/text.ts';

/** A failure as its feature reports it. How it is worded and what helps is the catalog's business. */
export interface ErrorNotice {
  /** The operation that failed, such as `preview`, `send` or `switch_model`. */
  source?: string;
  /** The HTTP status. */
  status?: number;
  /** The service's error code, or one of the caller's own such as `offline`. */
  code?: string;
  /** A finished sentence, or the failure's raw message. */
  message: string;
  /** Names the failed request to the service. */
  rid?: string;
  /** Seconds that the service asks to wait. */
  retryAfter?: number;
  /** What it is about: an address, a file, a resource. */
  target?: string;
  /** Messages wait for the user to send them again. */
  hasUnsent?: boolean;
  /** Tells whether two failures are the same. By default `noticeKey` compares what they say. */
  key?: string;
}

/** The notice of a caught error. `message` is what the caller says about it. */
export function noticeFromError(source: string, error: unknown, message: string): ErrorNotice {
  if (error instanceof NetworkError) return { source, code: 'offline', message };
  if (!(error instanceof ApiError)) return { source, message };
  return {
    source,
    status: error.status || undefined,
    code: error.code,
    message,
    rid: error.body?.request_id,
    retryAfter: error.retryAfter,
  };
}

/** The same for failures that are one to the user: they share a card. */
export function noticeKey(notice: ErrorNotice): string {
  const { key, source, status, code, target, message } = notice;
  return key ?? [source, status, code, target, firstErrorLine(message)].join('|');
}

const LINE_MAX_LENGTH = 90;

/** What a raw error message says first, without the name of its class. */
export function firstErrorLine(message: string): string {
  const [firstLine = ''] = message.trim().split('\n', 1);
  const line = firstLine.replace(/^(?:error|Error|TypeError|FetchError)\s*:/, '').trim();
  return line.length > LINE_MAX_LENGTH ? `${cutText(line, LINE_MAX_LENGTH - 2)}…` : line;
}
