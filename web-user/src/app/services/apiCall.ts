import { createHttpTransport, pageFetch, type Fetch } from '@qd/browser/http.ts';
import { randomId } from '@qd/browser/randomId.ts';
import { createBrowserScheduler } from '@qd/browser/scheduler.ts';
import {
  createApiClient,
  type ApiClient,
  type ApiClientOptions,
  type HttpApiClient,
} from '@qd/core/api/client.ts';
import { modelChoiceUnavailableDetails } from '@qd/core/api/errors.ts';
import { withPlanRequired, type PlanRequiredEvent } from '@qd/core/api/planGate.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import { currentLang } from '#kit/text/language.ts';
import { tellOfDoubt } from './askAgain.ts';
import { apiFailureDiag, logDiag } from './diagnostics.ts';
import type { Signal } from './signal.ts';

type ApiCall = ApiClient['call'];

export interface PageApiOptions extends Pick<ApiClientOptions, 'baseUrl' | 'auth' | 'retry'> {
  fetchImpl?: Fetch;
}

/** Calls the service from this page: in the interface's language, and noting each failure once. */
export function createPageApi({
  fetchImpl = pageFetch,
  ...options
}: PageApiOptions): HttpApiClient {
  return createApiClient({
    ...options,
    runtime: {
      http: createHttpTransport(withAcceptLanguage(fetchImpl)),
      scheduler: createBrowserScheduler(),
      randomId,
    },
    onDoubt: tellOfDoubt,
    onError: (operation, error) => {
      const line = apiFailureDiag(operation, error);
      if (line !== undefined) logDiag(line);
    },
  });
}

/** Asks for answers in the interface's language, unless the caller asks for another. */
function withAcceptLanguage(fetchImpl: Fetch): Fetch {
  return (url, init) => {
    const headers = new Headers(init?.headers);
    if (!headers.has('Accept-Language')) headers.set('Accept-Language', acceptLanguage());
    return fetchImpl(url, { ...init, headers });
  };
}

function acceptLanguage(): 'en' | 'zh-CN' {
  return currentLang() === 'en' ? 'en' : 'zh-CN';
}

/** An answer that takes so long may never come. */
const SLOW_ANSWER_MS = 3000;

/**
 * The same call, which also has the realtime client look whether the line is alive when an answer is slow:
 * over one that has died without a word, all would wait for minutes.
 */
export function withLineCheck(
  call: ApiCall,
  realtime: () => Pick<RealtimeClient, 'connectionStatus' | 'checkAlive'> | undefined,
): ApiCall {
  return async (operation, params, options) => {
    const timer = setTimeout(() => {
      const client = realtime();
      if (client?.connectionStatus === 'open') client.checkAlive();
    }, SLOW_ANSWER_MS);
    try {
      return await call(operation, params, options);
    } finally {
      clearTimeout(timer);
    }
  };
}

export function withPlanRequiredSignal(call: ApiCall, signal: Signal<PlanRequiredEvent>): ApiCall {
  return withPlanRequired({ call }, signal.emit).call;
}

/** The same call, which also tells when the service refused the model of an agent. */
export function withModelChoiceRejected(
  call: ApiCall,
  signal: Signal<string | undefined>,
): ApiCall {
  return async (operation, params, options) => {
    try {
      return await call(operation, params, options);
    } catch (error) {
      const details = modelChoiceUnavailableDetails(error);
      if (details) signal.emit(details.harness);
      throw error;
    }
  };
}
