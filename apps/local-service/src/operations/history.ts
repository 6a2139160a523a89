import { historyPage } from '../historyPages.ts';
import { sessionOf, type OperationHandlers } from '../operation.ts';
import { readFlag, readInteger } from '../params.ts';

export const historyHandlers = {
  'messaging.FetchMessages'(params, context) {
    const { events } = sessionOf(params, context);
    return historyPage(events, {
      since_seq: readInteger(params, 'since_seq'),
      limit: readInteger(params, 'limit'),
      before_seq: readInteger(params, 'before_seq'),
      tail: readFlag(params, 'tail'),
      include_superseded: readFlag(params, 'include_superseded'),
    });
  },
} satisfies OperationHandlers;
