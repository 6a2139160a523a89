import type { OperationId } from '@qd/contracts/calls.ts';
import { lookUp } from '../lookUp.ts';
import { ApiError, isApiErrorCode } from './errors.ts';
import { REPEATS } from './repeats.ts';

// The service carries out a call once for each key. What adds something and gets no answer leaves its key to the same
// call within the next minute, which so gets what the first one has made. A form keeps its key by itself, beside its
// words (`useForm`).

/** What is gone already counts as deleted: by a call whose answer got lost, or in another window. */
const DELETIONS: ReadonlySet<OperationId> = new Set([
  'account.RemoveByok',
  'connector.Revoke',
  'plugin.DeletePlugin',
  'preview.RevokeShare',
  'project.DeleteProject',
  'project.DetachSource',
  'schedule.DeleteSchedule',
  'secrets.DeleteSecret',
  'session.Delete',
]);

/** Whoever presses again so soon means the same. */
const SAME_MS = 60_000;

type Send = (key: string) => Promise<unknown>;

/** Whether the call does no more when it is sent again after a lost answer, whatever happened meanwhile. */
export function isDoneOnce(operation: OperationId): boolean {
  return DELETIONS.has(operation) || lookUp(REPEATS, operation) === 'adds';
}

export function createDoneOnce(randomId: () => string, now: () => number) {
  let unanswered: readonly { asked: string; key: string; endMs: number }[] = [];

  async function add(asked: string, send: Send): Promise<unknown> {
    unanswered = unanswered.filter(({ endMs }) => now() < endMs);
    // Two calls at the same time are two of them.
    const before = unanswered.find((call) => call.asked === asked);
    unanswered = unanswered.filter((call) => call !== before);
    const { key } = before ?? { key: randomId() };
    try {
      return await send(key);
    } catch (error) {
      const endMs = now() + SAME_MS;
      if (!isAnswer(error)) unanswered = [...unanswered, { asked, key, endMs }];
      throw error;
    }
  }

  async function remove(send: Send): Promise<unknown> {
    try {
      return await send(randomId());
    } catch (error) {
      if (isApiErrorCode(error, 'NOT_FOUND')) return {};
      throw error;
    }
  }

  /** `asked` is all that makes two calls of the operation equal. */
  return function doOnce(operation: OperationId, asked: string, send: Send): Promise<unknown> {
    if (DELETIONS.has(operation)) return remove(send);
    return isDoneOnce(operation) ? add(`${operation} ${asked}`, send) : send(randomId());
  };
}

/** The service's own word. A gateway that gives up knows nothing of what became of the call. */
export function isAnswer(error: unknown): boolean {
  return error instanceof ApiError && error.body !== undefined && error.status < 502;
}
