import { setTimeout as sleep } from 'node:timers/promises';
import type { ErrorCode } from '@qd/contracts/common.ts';
import { errorAnswer, languageOf } from './http/answers.ts';
import { ConnectionCut } from './http/endpoint.ts';
import { matchOperation } from './http/router.ts';
import { ServiceError, type Language } from './operation.ts';

/** What goes wrong with the next answers of one address. */
export interface Fault {
  /** An operation's id, or how the address begins: `/gateway/call/desktop/token`, `/` for all. */
  target: string;
  /** Spoils only calls with this idempotency key. */
  key?: string;
  /** How many answers it spoils; one when absent. */
  times?: number;
  /** Answers with this error in place of doing anything. */
  code?: ErrorCode;
  details?: Record<string, unknown>;
  /** Answers with this status and body in place of doing anything. A text goes out as it is. */
  status?: number;
  body?: unknown;
  /** In seconds. */
  retry_after?: number;
  /** Holds the finished answer back. */
  delay_ms?: number;
  /** Breaks the connection before anything is done, or when only the answer is missing. */
  cut?: 'before' | 'after';
}

export type Faults = ReturnType<typeof createFaults>;

/** Spoils answers on demand, so that tests see how clients take it. */
export function createFaults() {
  const waiting = new Set<Fault>();

  /** The fault that is meant for a call, which uses it up. */
  function take(method: string, path: string, callKey?: string | null): Fault | undefined {
    const operation = matchOperation(method, path)?.id;
    const fault = [...waiting].find(
      ({ target, key = callKey }) =>
        key === callKey &&
        (target === operation || (target.startsWith('/') && path.startsWith(target))),
    );
    if (!fault) return undefined;
    fault.times = (fault.times ?? 1) - 1;
    if (fault.times <= 0) waiting.delete(fault);
    return fault;
  }

  async function spoil(request: Request, run: () => Promise<Response>): Promise<Response> {
    const { method, url, headers } = request;
    const fault = take(method, new URL(url).pathname, headers.get('idempotency-key'));
    if (!fault) return run();

    if (fault.cut === 'before') throw new ConnectionCut();
    const answer = faultAnswer(fault, languageOf(headers)) ?? (await run());
    await sleep(fault.delay_ms, undefined, { ref: false });
    if (fault.cut === 'after') throw new ConnectionCut();
    return answer;
  }

  return {
    add: (fault: Fault) => void waiting.add({ ...fault }),
    clear: () => waiting.clear(),
    take,
    spoil,
  };
}

function faultAnswer(fault: Fault, language: Language): Response | undefined {
  const { code, details, status, body, retry_after } = fault;
  if (!code && !status) return undefined;

  const answer = code
    ? errorAnswer(new ServiceError(code, undefined, details), language)
    : new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  if (retry_after !== undefined) answer.headers.set('retry-after', String(retry_after));
  return answer;
}
