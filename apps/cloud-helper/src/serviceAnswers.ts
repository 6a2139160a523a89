import type { MachineError } from '@qd/contracts/machineSocket.ts';
import { HelperFailure } from './failure.ts';

/** Questions over the socket whose answers name their `request_id`. */
export function createServiceAnswers<Answer extends object>({ timeoutMs = 20_000 } = {}) {
  const waiting = new Map<string, (answer: Answer | { error: MachineError } | undefined) => void>();

  return {
    async ask(
      send: (requestId: string) => boolean | undefined,
      id: string = crypto.randomUUID(),
    ): Promise<Answer> {
      const { promise, resolve } = Promise.withResolvers<
        Answer | { error: MachineError } | undefined
      >();
      waiting.set(id, resolve);
      const timer = setTimeout(resolve, timeoutMs, undefined);
      if (!send(id)) resolve(undefined);
      const answer = await promise;
      clearTimeout(timer);
      waiting.delete(id);
      if (!answer) throw new HelperFailure('UNAVAILABLE', '没有连上服务');
      if (!('error' in answer)) return answer;
      const { code: reason, message } = answer.error;
      throw new HelperFailure(reason.toUpperCase(), message, { reason });
    },
    settle: (answer: { request_id: string } & (Answer | { error: MachineError })): void =>
      waiting.get(answer.request_id)?.(answer),
    /** The connection is lost, and the answers with it. */
    fail(): void {
      for (const resolve of waiting.values()) resolve(undefined);
    },
  };
}
