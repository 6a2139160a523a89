/*
 * Serves the operations over HTTP: it matches the request, establishes the caller, gathers the
 * parameters, runs the handler and turns its result or error into a response. A request that
 * matches no operation yields undefined and is left to the next endpoint. Where a sign-in is
 * needed, it is checked before the body is read. Calls that carry an idempotency key and aren't
 * GETs run through a store of earlier answers.
 */
import {
  ServiceError,
  type AnonymousContext,
  type OperationHandlers,
  type Params,
} from '../operation.ts';
import type { Authentication } from '../signIn/authentication.ts';
import type { ServiceState } from '../state.ts';
import { failureAnswer, languageOf } from './answers.ts';
import type { Endpoint } from './endpoint.ts';
import { createIdempotency } from './idempotency.ts';
import { readJsonBody } from './jsonBody.ts';
import { matchOperation, type Match } from './router.ts';

export interface ApiOptions {
  state: ServiceState;
  authentication: Authentication;
  handlers: OperationHandlers;
  /** Of operations that need no sign-in. */
  anonymousHandlers: OperationHandlers<AnonymousContext>;
  log: (line: string) => void;
}

/** These tell an access token once. It must not stay behind in the file. */
const SECRET_ANSWERS: ReadonlySet<string> = new Set([
  'preview.CreateShare',
  'preview.OpenSite',
  'preview.OpenFile',
  'preview.OpenDesktop',
]);

/** Answers the operations of the table. */
export function createApi(options: ApiOptions): Endpoint {
  const { state, authentication, handlers, anonymousHandlers, log } = options;
  const runOnce = createIdempotency({ answers: state.table('answers') });
  // A plain Map lives only as long as the process, so after a restart the same key runs the
  // operation again.
  const runSecretOnce = createIdempotency({ answers: new Map() });
  const reportedGaps = new Set<string>();

  async function call(match: Match, request: Request, url: URL): Promise<unknown> {
    const { id, spec } = match;
    const context: AnonymousContext = {
      state,
      language: languageOf(request.headers),
      origin: url.origin,
      idempotencyKey: request.headers.get('idempotency-key') ?? undefined,
    };
    // Anonymous operations return here, before any answer is stored. Their handler still sees the
    // key in the context.
    if (spec.exposure === 'anonymous') {
      const handler = anonymousHandlers[id] ?? notBuilt(id);
      return handler(await paramsOf(match, request, url), context);
    }

    const caller = authentication.callerOf(request.headers);
    // A device learns from its registration that it has been removed.
    if (id !== 'sync.RegisterDevice') authentication.requireDevice(caller);
    const { user } = caller;
    // Looked up before the body is read, so an operation that isn't built answers NOT_FOUND
    // whatever was sent.
    const handler = handlers[id] ?? notBuilt(id);
    const params = await paramsOf(match, request, url);
    const run = () => handler(params, { ...context, user });
    if (spec.method === 'GET' || !context.idempotencyKey) return run();
    const runOnceOf = SECRET_ANSWERS.has(id) ? runSecretOnce : runOnce;
    // User and operation are part of the key, so two users, or two operations, may use "create-1"
    // without getting each other's answers.
    return runOnceOf(`${user.user_id} ${id} ${context.idempotencyKey}`, run);
  }

  function notBuilt(operation: string): never {
    if (!reportedGaps.has(operation)) log(`not built: ${operation}`);
    reportedGaps.add(operation);
    throw new ServiceError('NOT_FOUND');
  }

  async function answer(match: Match, request: Request, url: URL): Promise<Response> {
    try {
      const result = await call(match, request, url);
      // JSON has no form for undefined, and Response.json would throw on it. A null result is
      // still sent as JSON.
      return result === undefined ? new Response(null, { status: 204 }) : Response.json(result);
    } catch (error) {
      return failureAnswer(error, languageOf(request.headers), log);
    }
  }

  return (request, url) => {
    const match = matchOperation(request.method, url.pathname);
    return match && answer(match, request, url);
  };
}

async function paramsOf(match: Match, request: Request, url: URL): Promise<Params> {
  const body = await readJsonBody(request);
  // The body wins over the query, and the path over both. Of a name repeated in the query, the
  // last value counts.
  const params: Record<string, unknown> = { ...Object.fromEntries(url.searchParams), ...body };
  for (const [name, encoded] of Object.entries(match.fields)) {
    // Decoding throws on a broken escape, which answer turns into INVALID_ARGUMENT. Example for
    // the check below: with "7" in the path, a 7 in the body stays a number, while an 8 is
    // replaced by the text "7".
    const text = decodeURIComponent(encoded);
    // The path names what the call is about. A body that says the same keeps its numbers.
    if (`${params[name] as string}` !== text) params[name] = text;
  }
  return params;
}
