import type { OperationId } from '@qd/contracts/calls.ts';
import { isDoneOnce } from './doneOnce.ts';
import type { RequestPlan } from './plan.ts';

/** Later, much may have changed since. */
export const WANTED_MS = 10_000;

/**
 * Keeps a change whose answer got lost from being sent again after a later one, which it could undo: a
 * lost “Stop” must not end what the next message has begun. Call it as a change begins; the returned
 * function says whether it is too late for that change.
 */
export function createLatestChanges(now: () => number) {
  const latest = new Map<string, object>();
  return (operation: OperationId, plan: RequestPlan): (() => boolean) => {
    const subject = subjectOf(operation, plan);
    if (subject === undefined) return () => false;
    const own = {};
    const lateMs = now() + WANTED_MS;
    latest.set(subject, own);
    return () => latest.get(subject) !== own || now() > lateMs;
  };
}

/**
 * What a change is about, such as `/v1/sessions/s1` for all that is done to that chat. Nothing for what
 * makes or deletes something: no later change can be undone by it.
 */
function subjectOf(operation: OperationId, { url, body = '' }: RequestPlan): string | undefined {
  const named = /"(?:task|plugin|upload)_id":"[^"]+"/.exec(body)?.[0];
  if (named !== undefined) return named;
  return isDoneOnce(operation) ? undefined : /^(?:\/[^/:?]+){1,3}/.exec(url)?.[0];
}
