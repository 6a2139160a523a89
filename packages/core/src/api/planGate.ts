import type { ApiClient } from './client.ts';
import { isApiErrorCode, type ApiError } from './errors.ts';

/** A call that the service refuses until the user has the paid plan. */
export interface PlanRequiredEvent {
  /** The operation; empty when unknown. */
  op: string;
  reason?: string;
  planId?: string;
}

function isPlanRequired(error: unknown): error is ApiError {
  return isApiErrorCode(error, 'PLAN_REQUIRED');
}

function planRequiredEvent(error: unknown, op = ''): PlanRequiredEvent | null {
  if (!isPlanRequired(error)) return null;
  const { reason, plan_id: planId } = error.body?.details ?? {};
  return {
    op,
    ...(typeof reason === 'string' && { reason }),
    ...(typeof planId === 'string' && { planId }),
  };
}

/** The same client, which also tells when a call failed for want of the paid plan. */
export function withPlanRequired(
  client: ApiClient,
  onPlanRequired: (event: PlanRequiredEvent) => void,
): ApiClient {
  return {
    async call(operation, params, options) {
      try {
        return await client.call(operation, params, options);
      } catch (error) {
        const event = planRequiredEvent(error, operation);
        if (event) tell(event);
        throw error;
      }
    },
  };

  function tell(event: PlanRequiredEvent): void {
    try {
      onPlanRequired(event);
    } catch {
      // The caller gets the call's own failure, whatever the listener makes of it.
    }
  }
}
