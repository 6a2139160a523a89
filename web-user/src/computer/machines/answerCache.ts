import { onePer } from '@qd/core/onePer.ts';
import type { AppServices } from '#app/appServices.ts';

type Call = AppServices['api']['call'];

/** How long an answer serves everybody who asks for the same. */
const FRESH_MS = 30_000;

export type AnswerCache<Value> = (
  call: Call,
  key: string,
  ask: () => Promise<Value>,
  maxAgeMs?: number,
) => Promise<Value>;

/**
 * Answers of the service that several screens ask for at the same time. They go with the services
 * whose `call` gave them. A failure is never kept.
 */
export function createAnswerCache<Value>(): AnswerCache<Value> {
  const answersOf = onePer((_call: Call) => new Map<string, Answer<Value>>());

  return (call, key, ask, maxAgeMs = FRESH_MS) => {
    const answers = answersOf(call);
    const known = answers.get(key);
    if (known && performance.now() - known.askedAt < maxAgeMs) return known.promise;

    const answer = { askedAt: performance.now(), promise: ask() };
    answers.set(key, answer);
    answer.promise.catch(() => {
      if (answers.get(key) === answer) answers.delete(key);
    });
    return answer.promise;
  };
}

interface Answer<Value> {
  askedAt: number;
  promise: Promise<Value>;
}
