import { isRecord } from '@qd/core/json.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';

/** A chat on its way between the cloud and this computer, as the local execution program tells. */
export interface Handoff {
  /** Begins with `pending:` until the service has confirmed it. */
  handoffId: string;
  sessionId: string;
  toSide: 'local' | 'cloud';
  /** Everything but `resumed` and `failed` is still under way. */
  status: string;
  error?: string;
  reason?: string;
  failure?: string;
}

/** Why a chat stayed where it was. `TIMEOUT`: nobody knows yet. */
export class HandoffError extends Error {
  override name = 'HandoffError';
  readonly code: string | undefined;

  constructor(message: string, code?: string) {
    super(message);
    this.code = code;
  }
}

export interface HandoffOutcome {
  /** Resolves when the chat goes on at its new place, and fails with a `HandoffError`. */
  promise: Promise<void>;
  readonly hasFailed: boolean;
  /** From then on it never settles. */
  cancel: () => void;
}

/**
 * Waits for the end of a chat's next move. Call it before the move is asked for: it may fail before
 * its request is answered.
 */
export function waitHandoffOutcome(
  helper: Pick<HelperPort, 'onEvent'>,
  sessionId: string,
  timeoutMs: number,
): HandoffOutcome {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const scheduler = sharedScheduler();
  let hasFailed = false;
  const removeListener = helper.onEvent(({ type, data }) => {
    const handoff = type === 'handoff.event' ? readUpdate(data) : undefined;
    if (handoff?.sessionId !== sessionId) return;
    const { status, error, reason, failure } = handoff;
    if (status === 'resumed') {
      stop();
      resolve();
    } else if (status === 'failed') {
      fail(new HandoffError(reason || failure || error || '切换失败', error));
    }
  });
  const timer = scheduler.setTimeout(
    () => fail(new HandoffError('等待超时', 'TIMEOUT')),
    timeoutMs,
  );

  function stop(): void {
    removeListener();
    scheduler.clearTimeout(timer);
  }
  function fail(error: HandoffError): void {
    stop();
    hasFailed = true;
    reject(error);
  }
  // Whoever has asked for the move may learn of its failure first.
  promise.catch(() => {});
  return {
    promise,
    get hasFailed() {
      return hasFailed;
    },
    cancel: stop,
  };
}

function readUpdate(data: unknown): Handoff | undefined {
  const { kind, handoff } = isRecord(data) ? data : {};
  return kind === 'updated' && isRecord(handoff) ? (handoff as unknown as Handoff) : undefined;
}
