import type { SessionImport } from '@qd/contracts/sessionImport.ts';
import { ApiError, isApiErrorCode, NetworkError } from '@qd/core/api/errors.ts';
import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import { outcomeTexts as texts, type ReasonTexts } from './outcomeTexts.ts';

/** What became of one import. */
export type ImportOutcome = DoneImport | FailedImport;

export interface DoneImport {
  ok: true;
  /** The new chat. */
  sessionId: string;
  messageCount?: number;
}

export interface FailedImport {
  ok: false;
  /** For the user, in the language of this moment. */
  text: string;
  /** The service's own word for it. */
  reason?: string;
  /** The chat that an earlier import of the same session made. */
  sessionId?: string;
  /** Nothing more can be imported today. */
  quota?: true;
  /** The local execution program isn't there. */
  hostDown?: true;
}

/** How failures are told of one kind of import. */
export interface ImportWording {
  reasons: ReasonTexts;
  /** For a failure that neither the service nor the network has caused. `{msg}` is its own text. */
  unexpected: TextPair;
}

/** Taken where the service names no limit of its own. */
export const DEFAULT_DAILY_LIMIT = 100;

export function failedImport(text: TextPair, values?: Parameters<typeof translate>[1]) {
  return { ok: false, text: translate(text, values) } satisfies FailedImport;
}

/** What an import has become that the service no longer works on. */
export function outcomeOfRecord(
  { status, session_id, message_count, error }: SessionImport,
  { reasons }: ImportWording,
): ImportOutcome {
  if (status === 'succeeded' && session_id) {
    return {
      ok: true,
      sessionId: session_id,
      ...(message_count !== undefined && { messageCount: message_count }),
    };
  }
  return refusedImport(error, reasons) ?? failedWith(texts.failedWith, error?.message);
}

/** What an error means for the import that it has ended. */
export function outcomeOfError(
  error: unknown,
  { reasons, unexpected }: ImportWording,
  dailyLimit = DEFAULT_DAILY_LIMIT,
): FailedImport {
  if (isApiErrorCode(error, 'LIMIT_EXCEEDED')) {
    return { ...failedImport(texts.limit, { n: dailyLimit }), quota: true };
  }
  if (error instanceof NetworkError) return failedImport(texts.network);
  const message = error instanceof Error && error.message ? uiErrorText(error) : '';
  if (error instanceof ApiError) {
    return refusedImport(error.body, reasons) ?? failedWith(texts.failedWith, message);
  }
  return failedWith(unexpected, message);
}

/** The service said why, with a reason that is known here. */
function refusedImport(body: unknown, reasons: ReasonTexts): FailedImport | undefined {
  const details = isRecord(body) && isRecord(body.details) ? body.details : {};
  const reason = textOrEmpty(details.reason);
  const text = lookUp(reasons, reason);
  if (!text) return undefined;
  const sessionId = reason === 'already_imported' && textOrEmpty(details.session_id);
  return { ...failedImport(text), reason, ...(sessionId && { sessionId }) };
}

function failedWith(text: TextPair, msg: string | undefined): FailedImport {
  return msg ? failedImport(text, { msg }) : failedImport(texts.failed);
}
