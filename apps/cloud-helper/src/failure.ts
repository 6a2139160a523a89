/*
 * Brings whatever goes wrong into one error type with a code. `failureOf` converts a caught error
 * and keeps it as the cause, and `requireText` raises the same type for a parameter that is
 * missing, empty or no text.
 */
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import type { Params } from './protocol.ts';

/** A request that the host gets back as refused or failed. The page knows the code's text. */
export class HelperFailure extends Error {
  override name = 'HelperFailure';
  readonly code: string;
  readonly details: object | undefined;

  constructor(code: string, message: string, details?: object, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
    this.details = details;
  }
}

export function failureOf(error: unknown): HelperFailure {
  if (error instanceof HelperFailure) return error;
  const cause = { cause: error };
  if (error instanceof NetworkError) {
    return new HelperFailure('UNAVAILABLE', error.message, undefined, cause);
  }
  if (error instanceof ApiError) {
    // One code gets another name here; the rest pass through as they are.
    const code = error.code === 'UNAUTHENTICATED' ? 'SIGNED_OUT' : error.code;
    return new HelperFailure(code, error.message, error.body?.details, cause);
  }
  // Neither a failure of this program nor a known network or service error, so it goes to the log
  // before it becomes `INTERNAL`.
  console.error(error);
  const message = error instanceof Error ? error.message : String(error);
  return new HelperFailure('INTERNAL', message, undefined, cause);
}

export function requireText(params: Params, name: string): string {
  const value = params?.[name];
  if (typeof value === 'string' && value !== '') return value;
  throw new HelperFailure('INVALID_ARGUMENT', `${name} 应为非空字符串`);
}
