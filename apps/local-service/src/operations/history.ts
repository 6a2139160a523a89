import { historyPage } from '../historyPages.ts';
import { sessionOf, type OperationHandlers } from '../operation.ts';
import { readFlag, readInteger } from '../params.ts';

export const historyHandlers: OperationHandlers = {
  'messaging.FetchMessages'(params, context) {
    const { events } = sessionOf(params, context);
    const forward = {
      since_seq: readInteger(params, 'since_seq'),
      limit: readInteger(params, 'limit'),
    };
    // An older service didn't know windows and answered from the start.
    if (context.state.settings.oldHistory) return historyPage(events, forward);
    return historyPage(events, {
      ...forward,
      before_seq: readInteger(params, 'before_seq'),
      tail: readFlag(params, 'tail'),
      include_superseded: readFlag(params, 'include_superseded'),
    });
  },
};
