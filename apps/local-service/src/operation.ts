import { ErrorCodeMeta, type ErrorCode } from '@qd/contracts/common.ts';
import type { OperationId } from '@qd/contracts/operations.ts';
import type { ServiceState, User } from './state.ts';

/** Who calls, and how. */
export interface CallContext {
  user: User;
  state: ServiceState;
  /** Of the texts in the answer. */
  language: 'zh' | 'en';
}

/** Path, query and body fields in one record; query values arrive as texts. */
export type Params = Readonly<Record<string, unknown>>;

/** Answers one operation. `undefined` becomes an empty answer; failures are thrown. */
export type OperationHandler = (params: Params, context: CallContext) => unknown;

/** What is built. Every other operation answers NOT_FOUND and is logged, so that gaps show. */
export type OperationHandlers = Partial<Record<OperationId, OperationHandler>>;

/** A failure that the client sees as the service's error answer. */
export class ServiceError extends Error {
  override name = 'ServiceError';
  readonly code: ErrorCode;
  readonly text: { zh: string; en: string } | undefined;
  readonly details: Record<string, unknown> | undefined;

  constructor(
    code: ErrorCode,
    text?: { zh: string; en: string },
    details?: Record<string, unknown>,
  ) {
    super(text?.en ?? code);
    this.code = code;
    this.text = text;
    this.details = details;
  }

  get status(): number {
    return ErrorCodeMeta[this.code].http;
  }
}
