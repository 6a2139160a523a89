import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { MessageDelivery } from '@qd/contracts/messages.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { SessionEvent } from '@qd/core/domain/events/sessionEvent.ts';
import { isSteeredStop, isTurnEndStatus } from '@qd/core/domain/events/turnEnd.ts';

// A message that is written while a turn runs either waits for its end or goes into the turn.

export interface DeliveryFacts {
  defaultDelivery: MessageDelivery;
  steerSupported: boolean;
  persisted: readonly PersistedEvent[];
}

/** What the user would like to happen to the next message, and what can happen to it. */
export function resolveDelivery({ defaultDelivery, steerSupported, persisted }: DeliveryFacts): {
  wanted: MessageDelivery;
  actual: MessageDelivery;
} {
  const isSteering = defaultDelivery === 'steer' || (steerSupported && hasSteeredTurn(persisted));
  return {
    wanted: isSteering ? 'steer' : 'queue',
    actual: isSteering && steerSupported ? 'steer' : 'queue',
  };
}

/** Whether the running turn was begun by a message that ended the one before it. */
function hasSteeredTurn(persisted: readonly PersistedEvent[]): boolean {
  let isOpen = false;
  for (let index = persisted.length - 1; index >= 0; index -= 1) {
    const { type, payload, superseded_by_seq } = persisted[index] as SessionEvent;
    if (type !== 'status' || !payload || superseded_by_seq) continue;
    if (isTurnEndStatus(payload.status)) return isOpen && isSteeredStop(payload);
    if (payload.status === 'turn_started') isOpen = true;
  }
  return false;
}

const NOT_STEERABLE: readonly unknown[] = ['not_steerable', 'steer_unsupported'];

/** The turn can't be steered now. The message stays in the queue. */
export function isNotSteerable(error: unknown): boolean {
  return (
    error instanceof ApiError &&
    error.code === 'CONFLICT' &&
    NOT_STEERABLE.includes(error.body?.details?.reason)
  );
}

/** A turn that waits for the user can't be steered, so the request ends first. */
export async function denyApprovalThenSteer<Result>({
  clientMsgId,
  approvalId,
  answer,
  steer,
}: {
  clientMsgId: string;
  approvalId: string;
  answer: (approvalId: string, decision: string) => Promise<void>;
  steer: (clientMsgId: string) => Promise<Result>;
}): Promise<Result> {
  await answer(approvalId, 'deny');
  return steer(clientMsgId);
}
