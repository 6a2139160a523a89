import type { OperationId, ServiceCalls } from '@qd/contracts/calls.ts';
import type {
  ListNotificationsRequest,
  ListNotificationsResponse,
  MarkNotificationsReadRequest,
  MarkNotificationsReadResponse,
} from '@qd/contracts/notification.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import type { Scheduler } from '@qd/core/runtime.ts';

export interface InboxRequests {
  list: (request: ListNotificationsRequest) => Promise<ListNotificationsResponse>;
  markRead: (request: MarkNotificationsReadRequest) => Promise<MarkNotificationsReadResponse>;
}

export interface InboxRequestsOptions {
  call: ApiClient['call'];
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  /** Ends all requests that begin now. */
  closing: () => AbortSignal | undefined;
}

const TIMEOUT_MS = 20_000;
const PAGE_SIZE = 50;
/** How notifications reach this page. Others are for letters and phones. */
export const CHANNEL = 'web';

export class InboxTimeoutError extends ZhEnError {
  override name = 'InboxTimeoutError';

  constructor(options?: ErrorOptions) {
    super({ zh: '请求超时', en: 'Request timed out' }, options);
  }
}

/** Asks the service, which has its time for each answer. */
export function createInboxRequests(options: InboxRequestsOptions): InboxRequests {
  const { call, scheduler, closing } = options;

  async function ask<Id extends OperationId>(
    operation: Id,
    params: ServiceCalls[Id]['request'],
  ): Promise<ServiceCalls[Id]['answer']> {
    const late = new AbortController();
    const timer = scheduler.setTimeout(() => late.abort(), TIMEOUT_MS);
    const ends = [late.signal, closing()].filter((signal) => signal !== undefined);
    try {
      return await call(operation, params, { signal: AbortSignal.any(ends) });
    } catch (error) {
      throw late.signal.aborted ? new InboxTimeoutError({ cause: error }) : error;
    } finally {
      scheduler.clearTimeout(timer);
    }
  }

  return {
    async list(request) {
      const answer = await ask('notify.ListNotifications', {
        channel: CHANNEL,
        limit: PAGE_SIZE,
        ...request,
      });
      return { items: [], unread_count: 0, ...answer };
    },
    markRead: (request) => ask('notify.MarkRead', request),
  };
}
