import type { OperationId, ServiceCalls } from '@qd/contracts/calls.ts';
import { ErrorCodeMeta, type ErrorCode } from '@qd/contracts/common.ts';
import type { SessionLog } from './sessionLog.ts';
import type { Project, ServiceState, User } from './state.ts';

export type Language = 'zh' | 'en';

/** A call of an operation that needs no sign-in. */
export interface AnonymousContext {
  state: ServiceState;
  /** Of the texts in the answer. */
  language: Language;
  /** The service's own address as the caller wrote it, for the addresses in the answer. */
  origin: string;
  idempotencyKey?: string;
}

/** Who calls, and how. */
export interface CallContext extends AnonymousContext {
  user: User;
}

/** Path, query and body fields in one record; query values arrive as texts. */
export type Params = Readonly<Record<string, unknown>>;

/** Answers an operation. `undefined` becomes an empty answer; failures are thrown. */
export type OperationHandler<Answer, Context = CallContext> = (
  params: Params,
  context: Context,
) => Answer | Promise<Answer>;

/**
 * What a module answers. `service.ts` puts all together, and doesn't compile while an operation of the
 * contract's `calls.ts` has no answer. Those that stand only in `operations.ts` answer NOT_FOUND.
 */
export type OperationHandlers<Context = CallContext> = {
  [Id in OperationId]?: OperationHandler<ServiceCalls[Id]['answer'], Context>;
};

/** A failure that the client sees as the service's error answer. */
export class ServiceError extends Error {
  override name = 'ServiceError';
  readonly code: ErrorCode;
  readonly text: { zh: string; en: string } | undefined;
  readonly details: Record<string, unknown> | undefined;
  /** When to ask again, in seconds. */
  retryAfter?: number;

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

/** Whose things are looked up. */
export type Owner = Pick<CallContext, 'state' | 'user'>;

/** The session that `session_id` names; a deleted one or another user's counts as missing. */
export function sessionOf(params: Params, owner: Owner): SessionLog {
  const log = owner.state.sessions.get(String(params.session_id));
  const isThere = log && log.session.state !== 'deleted' && owns(owner, log.session.workspace_id);
  if (!isThere) throw new ServiceError('NOT_FOUND');
  return log;
}

/** The project that `project_id` names; another user's counts as missing. */
export function projectOf(params: Params, owner: Owner): Project {
  const project = owner.state.projects.get(String(params.project_id));
  if (!project || !owns(owner, project.workspace_id)) throw new ServiceError('NOT_FOUND');
  return project;
}

export function owns({ state, user }: Owner, workspaceId: string | undefined): boolean {
  return state.workspaces.get(workspaceId ?? '')?.user_id === user.user_id;
}
