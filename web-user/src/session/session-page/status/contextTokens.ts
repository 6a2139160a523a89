import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { SessionEvent } from '@qd/core/domain/events/sessionEvent.ts';

/**
 * How much of the model's context the chat takes, by the newest event that tells. Null after a change
 * of model: the old figure no longer holds. Undefined when no event tells.
 */
export function lastContextTokens(
  persisted: readonly PersistedEvent[],
): { used: number } | null | undefined {
  for (let index = persisted.length - 1; index >= 0; index -= 1) {
    const { type, payload } = persisted[index] as SessionEvent;
    if (type !== 'status' || !payload) continue;
    if (payload.status === 'model_switched') return null;
    if (payload.context_tokens && payload.context_tokens > 0) {
      return { used: payload.context_tokens };
    }
  }
  return undefined;
}
