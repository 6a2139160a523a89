import { errorAnswer, languageOf } from './answers.ts';
import type { Authentication } from './authentication.ts';
import type { Endpoint } from './http.ts';
import {
  ServiceError,
  type AnonymousContext,
  type OperationHandlers,
  type Params,
} from './operation.ts';
import { matchOperation, type Match } from './router.ts';
import type { ServiceState } from './state.ts';

export interface ApiOptions {
  state: ServiceState;
  authentication: Authentication;
  handlers: OperationHandlers;
  /** Of operations that need no sign-in. */
  anonymousHandlers: OperationHandlers<AnonymousContext>;
  log: (line: string) => void;
}

/** Answers the operations of the table. */
export function createApi(options: ApiOptions): Endpoint {
  const { state, authentication, handlers, anonymousHandlers, log } = options;
  const reportedGaps = new Set<string>();

  async function run(match: Match, request: Request, url: URL): Promise<unknown> {
    const context: AnonymousContext = {
      state,
      language: languageOf(request.headers),
      origin: url.origin,
      idempotencyKey: request.headers.get('idempotency-key') ?? undefined,
    };
    const anonymousHandler = anonymousHandlers[match.id];
    if (anonymousHandler) return anonymousHandler(await paramsOf(match, request, url), context);

    const { user } = authentication.callerOf(request.headers);
    const handler = handlers[match.id];
    if (!handler) throw missing(match.id);
    return handler(await paramsOf(match, request, url), { ...context, user });
  }

  function missing(operation: string): ServiceError {
    if (!reportedGaps.has(operation)) log(`not built: ${operation}`);
    reportedGaps.add(operation);
    return new ServiceError('NOT_FOUND');
  }

  return async (request, url) => {
    const match = matchOperation(request.method, url.pathname);
    if (!match) return undefined;
    try {
      const answer = await run(match, request, url);
      return answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer);
    } catch (error) {
      if (error instanceof ServiceError) return errorAnswer(error, languageOf(request.headers));
      throw error;
    }
  };
}

/** The path's fields win: they name what the call is about. */
async function paramsOf(match: Match, request: Request, url: URL): Promise<Params> {
  const text = await request.text();
  const body: unknown = text === '' ? {} : parseJson(text);
  if (typeof body !== 'object' || body === null || Array.isArray(body)) {
    throw new ServiceError('INVALID_ARGUMENT');
  }
  return { ...Object.fromEntries(url.searchParams), ...body, ...match.params };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'not_json' });
  }
}
