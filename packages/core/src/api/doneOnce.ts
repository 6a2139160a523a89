import type { OperationId } from '@qd/contracts/calls.ts';
import { ApiError, isApiErrorCode } from './errors.ts';

/** What is gone already counts as deleted: by a call whose answer got lost, or in another window. */
const DELETIONS: ReadonlySet<OperationId> = new Set([
  'account.RemoveByok',
  'connector.Revoke',
  'plugin.DeletePlugin',
  'project.DeleteProject',
  'project.DetachSource',
  'schedule.DeleteSchedule',
  'secrets.DeleteSecret',
  'session.Delete',
]);

/**
 * What makes something with each call. Anything else may be asked for again on purpose, as switching on
 * what another window has switched off: an old key would only bring back the old answer.
 */
const MAKERS: ReadonlySet<OperationId> = new Set([
  'account.AddByok',
  'preview.CreateShare',
  'project.AttachSource',
  'project.CreateProject',
  'schedule.ConfirmDraft',
  'schedule.RunNow',
  'session.Fork',
]);

/** Whoever asks later than this wants it once more. The old key would bring the old answer, and do nothing. */
const AGAIN_MS = 10 * 60_000;

/**
 * Sees to it that what the user asks for again is done once. The service may have carried out a call
 * whose answer got lost, so the next one goes under the same key, and gets what the first has made.
 */
export function createDoneOnce({ randomId, now }: { randomId: () => string; now: () => number }) {
  const lost = new Map<string, { key: string; atMs: number }>();

  /** What was asked may hold a typed secret, which stays no longer than it must. */
  function forgetOld(): void {
    for (const [name, { atMs }] of lost) if (now() - atMs >= AGAIN_MS) lost.delete(name);
  }

  return async function doOnce(
    operation: OperationId,
    asked: string,
    send: (key: string) => Promise<unknown>,
  ): Promise<unknown> {
    forgetOld();
    const name = `${operation} ${asked}`;
    const key = lost.get(name)?.key ?? randomId();
    // Two calls at the same time are two wishes.
    lost.delete(name);
    try {
      return await send(key);
    } catch (error) {
      if (DELETIONS.has(operation) && isApiErrorCode(error, 'NOT_FOUND')) return {};
      if (MAKERS.has(operation) && !isAnswer(error)) lost.set(name, { key, atMs: now() });
      throw error;
    }
  };
}

/** The service's own word. A gateway that gives up knows nothing of what became of the call. */
function isAnswer(error: unknown): boolean {
  return error instanceof ApiError && error.body !== undefined && error.status < 502;
}
