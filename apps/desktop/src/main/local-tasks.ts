/*
 * Asks the local execution program what is still under way, so that quitting can take it into
 * account. Each question is a fresh request and nothing is cached.
 */
import { isRecord } from '@qd/core/json.ts';
import type { Supervisor } from './local-services.ts';
import type { QuitGuardOptions } from './quit-guard.ts';

/** What quitting would cut off, as the local execution program tells it. */
export function localTasks(
  helper: Pick<Supervisor, 'status' | 'request'>,
): Pick<QuitGuardOptions, 'helperRunning' | 'running' | 'activeHandoffs'> {
  async function list(method: string, field: string): Promise<Record<string, unknown>[]> {
    const answer = await helper.request(method);
    // An answer of another form counts as an empty list, and items that are no records are
    // dropped. A failed request still rejects.
    const items = isRecord(answer) ? answer[field] : [];
    return Array.isArray(items) ? items.filter(isRecord) : [];
  }

  return {
    helperRunning: () => helper.status().state === 'started',
    async running() {
      const sessions = await list('harness.running', 'sessions');
      return sessions.map(({ sessionId, busy }) => ({
        sessionId: String(sessionId),
        busy: busy === true,
      }));
    },
    async activeHandoffs() {
      const handoffs = await list('handoff.status', 'handoffs');
      // Any status but these two counts as active, even a missing one: `resumed`, `failed` and
      // none give 1.
      return handoffs.filter(({ status }) => status !== 'resumed' && status !== 'failed').length;
    },
  };
}
