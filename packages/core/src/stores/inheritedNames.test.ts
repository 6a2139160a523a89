/*
 * Checks that selectors by session id treat names found on `Object.prototype` like the ids of
 * unknown sessions.
 */
import { expect, it } from 'vitest';
import { createOutboxItems, selectOutbox } from '../realtime/outboxItems.ts';
import { createApprovalsStore, hasLocalPending, selectPendingApprovals } from './approvals.ts';
import { createStores } from './index.ts';
import { selectEventWindow } from './events.ts';
import { selectRows } from './rows.ts';
import { selectQueue } from './streaming.ts';

// A link may name any session, and what every object inherits isn’t a session’s state.
it.each(['constructor', '__proto__'])('has nothing of a session called %s', (id) => {
  const stores = createStores();
  const approvals = createApprovalsStore().getState();
  // Plain indexing would find something: `{}['constructor']` is the function `Object`, which `??`
  // would not replace by an empty list. Without a session, the outbox, the approvals and the rows
  // are empty lists, the event window and the queue `undefined`.
  expect([
    selectOutbox(id)(createOutboxItems(undefined).store.getState()),
    selectPendingApprovals(id)(approvals),
    hasLocalPending(id)(approvals),
    selectRows(id)(stores.rows.getState()),
    selectEventWindow(id)(stores.events.getState()),
    selectQueue(id)(stores.streaming.getState()),
  ]).toEqual([[], [], false, [], undefined, undefined]);
});
