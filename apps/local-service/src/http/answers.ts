/*
 * Turns failures into JSON error answers in Chinese or English. failureAnswer sorts whatever was
 * thrown into a ServiceError, and errorAnswer adds the status, a fresh request id and, where
 * known, the time to wait. The message is the error's own text if it has one in the caller's
 * language, otherwise the general hint of its code.
 */
import { randomUUID } from 'node:crypto';
import { ErrorCodeMeta, type ErrorBody, type ErrorCode } from '@qd/contracts/common.ts';
import { ServiceError, type Language } from '../operation.ts';

/** The English side of each code's hint. */
const ENGLISH_HINTS: Record<ErrorCode, string> = {
  UNAUTHENTICATED: 'Your sign-in is no longer valid. Please sign in again.',
  FORBIDDEN: 'You don’t have permission to do this.',
  NOT_FOUND: 'This item doesn’t exist or was deleted.',
  INVALID_ARGUMENT: 'Something you entered isn’t right. Check it and try again.',
  ENTITLEMENT_REQUIRED: 'This needs an active plan. Buy or renew one.',
  PLAN_REQUIRED: 'This runs with Plus.',
  LIMIT_EXCEEDED: 'You’ve reached the limit.',
  RATE_LIMITED: 'Too many requests. Try again later.',
  ENV_NOT_READY: 'The cloud server isn’t ready yet. Try again later.',
  STALE_EPOCH: 'This session was updated elsewhere. Refresh and try again.',
  CONFLICT: 'This can’t be done right now. Refresh and try again.',
  FOLDER_NOT_AUTHORIZED: 'This computer may not use the project’s folder yet.',
  NOT_IMPLEMENTED: 'This isn’t available yet.',
  UPSTREAM_UNAVAILABLE: 'The service is temporarily unavailable. Try again shortly.',
  INTERNAL: 'Something went wrong. Try again shortly.',
};

/** The hint is the service's own text, shown as it comes. */
export function errorBodyOf(
  { code, text, details }: Pick<ServiceError, 'code' | 'text' | 'details'>,
  language: Language,
): ErrorBody {
  return {
    code,
    message: text?.[language] ?? hintOf(code, language),
    ...(details && { details }),
  };
}

/** Any failure as the service's error; what nobody expected is logged. */
export function failureAnswer(
  error: unknown,
  language: Language,
  log: (line: string) => void,
): Response {
  if (error instanceof ServiceError) return errorAnswer(error, language);
  // A broken percent escape in the address throws a URIError, unparsable JSON a SyntaxError. The
  // choice goes by type alone, and neither is logged.
  if (error instanceof URIError || error instanceof SyntaxError) {
    return errorAnswer(new ServiceError('INVALID_ARGUMENT'), language);
  }
  // The stack goes to the log only; the caller just learns INTERNAL.
  log(error instanceof Error ? (error.stack ?? error.message) : String(error));
  return errorAnswer(new ServiceError('INTERNAL'), language);
}

export function errorAnswer(error: ServiceError, language: Language): Response {
  const { status, retryAfter } = error;
  // Compared with undefined, so that a wait of 0 seconds still gets its header.
  return Response.json(
    { ...errorBodyOf(error, language), request_id: randomUUID() },
    { status, ...(retryAfter !== undefined && { headers: { 'retry-after': `${retryAfter}` } }) },
  );
}

/** The first language that the caller accepts; English unless it is Chinese. */
export function languageOf(headers: Headers): Language {
  // Looks only at the start of the header: "zh-CN,en" gives zh, while "en,zh" and a missing header
  // give en. The word boundary keeps out longer codes that begin with the same letters.
  return /^\s*zh\b/i.test(headers.get('accept-language') ?? '') ? 'zh' : 'en';
}

function hintOf(code: ErrorCode, language: Language): string {
  return language === 'zh' ? ErrorCodeMeta[code].hint : ENGLISH_HINTS[code];
}
