/*
 * Drives the interface's conversation logic without views against a running local service. One
 * page lives through a failed send, an approval, a stop, an edit and a lost connection, then a
 * second page loads the same session afresh and both must show the same. The steps share one
 * session, and the count of ended turns runs on through them, so adding or removing a turn shifts
 * the later numbers.
 */
import { deriveConversationItems } from '@qd/core/domain/conversation/conversationItems.ts';
import type { TimelineItem } from '@qd/core/domain/fold/timelineItem.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { selectPendingApprovals } from '@qd/core/stores/approvals.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import { callOperation } from '@qd/local-service/testing/client.ts';
import type { AppServices } from '@qd/web-user/app/appServices.ts';
import { createHostAuth } from '@qd/web-user/app/platform/auth/hostAuth.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import { createConversation } from '@qd/web-user/session/conversation/createConversation.ts';
import { startApp } from '@qd/web-user/start/startApp.ts';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

let service: LocalService;
beforeAll(async () => {
  service = await startLocalService({ pace: 0.02, log: () => {} });
});
afterAll(() => service.close());
beforeEach(() => {
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});

/** The interface without its views, signed in. */
function startPage(): AppServices {
  const getToken = (): Promise<KelvaneToken> => callOperation(service.url, 'stubs.IssueDevToken');
  const platform = fakePlatform({ auth: createHostAuth({ getToken }) });
  const { auth, deviceId } = platform;
  // Built anew at each call over the same service, which lets a page with a past be compared with
  // one that has just loaded.
  const services = createServices({ apiBase: service.url, auth, deviceId });
  return startApp({ services, platform, features: [] }).app;
}

function openSession(app: AppServices, sessionId: string) {
  const conversation = createConversation(app, sessionId);
  const close = conversation.open();
  const facts = conversation.getState;
  const until = (isTrue: () => boolean) => vi.waitUntil(isTrue, { interval: 5 });
  // Waits for exactly this count since the conversation was opened. A count that has already gone
  // past it never matches, and the wait times out.
  const turnEnd = (count: number) => until(() => facts().turnEnds === count);
  return { ...conversation.operations, close, facts, until, turnEnd };
}

/** Without what only history tells of a message, and only this page of its user's answers. */
const shownIn = (app: AppServices, { facts }: ReturnType<typeof openSession>) => ({
  items: deriveConversationItems(facts().conv).map((item) => {
    // toEqual passes over keys that are undefined, so this takes them out of the comparison.
    return { ...item, edited: undefined, local: undefined };
  }),
  rows: selectRows(facts().session!.session_id)(app.stores.rows.getState()).map((row) => {
    return { ...row, edited: undefined };
  }),
});

const lastUserItem = (items: TimelineItem[]) => items.findLast((item) => item.kind === 'user')!;

it('sends, answers, stops, edits and forks, and shows what a fresh load shows', async () => {
  const page = startPage();
  const { session_id } = await page.api.call('session.CreateSession', {});
  const open = openSession(page, session_id);
  const { facts, until, turnEnd } = open;
  await until(() => facts().historyReady);

  // A model source that is gone, and another one chosen for the retry.
  const details = { reason: 'source_unavailable' };
  // Set before the send that it is to hit. The retry gets through without a reset, and keeps the
  // message's id while it changes the model.
  service.switches.fail({ target: 'session.SendMessage', code: 'INVALID_ARGUMENT', details });
  const failed = await open.send('#permission', [], { model: 'old' });
  expect(facts().conv.outbox).toMatchObject([{ status: 'failed', error: failed.error }]);
  await open.retry(failed.clientMsgId, { model: 'new' });
  expect(service.state.sessions.get(session_id)!.session.model).toBe('new');

  const pending = () => selectPendingApprovals(session_id)(page.stores.approvals.getState());
  await until(() => pending().length > 0);
  await open.answer(pending()[0]!, { decision: 'allow' });
  await turnEnd(1);
  expect(facts().conv.outbox).toEqual([]);

  await open.send('#thinking');
  // There must be a turn under way before it can be stopped.
  await until(() => facts().session?.state === 'running');
  await open.stop();
  await turnEnd(2);
  expect(facts()).toMatchObject({ stopping: false, stopDrains: 1, failures: {} });

  await open.send('#subagents');
  await open.stopForEdit();
  // Read after the stop and before the edit, while the last message of the user is still
  // “#subagents”.
  const { seq } = lastUserItem(deriveConversationItems(facts().conv)) as { seq: number };
  await open.editMessage(seq, '#markdown');
  // The approved turn was 1 and the stopped one 2. The turn stopped for the edit is 3, and the
  // answer to the edited message 4.
  await turnEnd(4);
  const superseded = await open.loadSuperseded(seq, facts().conv.maxSeq);
  expect(superseded[0]).toMatchObject({ kind: 'user', text: '#subagents' });

  // Two turns pass while the connection is down.
  service.switches.set({ connectedDelayMs: 60_000 });
  service.switches.cutSockets();
  for (const clientMsgId of ['c1', 'c2']) {
    // Sent by plain calls and not through the conversation, and awaited on the service's own
    // state, because the page hears nothing of these turns.
    await page.api.call('session.SendMessage', { session_id, clientMsgId, text: 'Hello' });
    await until(() => service.state.sessions.get(session_id)!.session.state === 'idle');
  }
  // Still 4, which shows that the page did miss them.
  expect(facts().turnEnds).toBe(4);
  service.switches.reset();
  // Cut once more after the reset, so that the page connects again without the long delay.
  service.switches.cutSockets();
  // Both missed turns together raise the count by one, from 4 to 5.
  await turnEnd(5);

  const fresh = startPage();
  const reloaded = openSession(fresh, session_id);
  await reloaded.until(() => reloaded.facts().historyReady);
  // What the first page pieced together from live events and the catch-up must equal what history
  // alone gives.
  expect(shownIn(page, open)).toEqual(shownIn(fresh, reloaded));

  const fork = await page.api.call('session.Fork', { session_id });
  const forked = openSession(page, fork.session_id);
  await forked.until(() => forked.facts().historyReady);
  expect(forked.facts().session).toMatchObject({ session_id: fork.session_id, state: 'idle' });
  // Conversations are closed before the realtime connections that they run on.
  for (const { close } of [open, reloaded, forked]) close();
  for (const { realtime } of [page, fresh]) realtime.close();
});
