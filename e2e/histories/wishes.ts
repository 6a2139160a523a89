import { randomUUID } from 'node:crypto';
import {
  returnWaitingMessages,
  sendWaitingMessages,
} from '@qd/web-user/session/session-page/sending/waitingMessages.ts';
import { inChat, pause, sleep, step, withChat } from './stepKinds.ts';

/** Begins what was written for a cloud server that has to wake up first. */
export const HELD = 'When it’s awake: ';
/** By then, all windows have what was written in one of them. */
const SAVED_MS = 1000;

/** Wants something that must be done once, while answers get lost and servers sleep. */
export const WISHES = {
  fork: withChat(2, async (session_id, { tab, noteFork }) => {
    noteFork();
    const fork = () => tab.app.api.call('session.Fork', { session_id });
    // Whoever is told that it failed tries again.
    noteFork((await fork().catch(fork)).session_id);
  }),
  loseAnswers: step(2, ({ service, n }) => {
    const makers = ['session.Fork', 'schedule.RunNow', 'schedule.UpsertSchedule'] as const;
    service.switches.fail({ target: makers[n % 3]!, cut: 'after', times: 5 });
  }),

  hold: inChat(2, ({ id }, { tab, newText }) =>
    tab.app.outbox.hold(id, randomUUID(), HELD + newText()),
  ),
  wakeServer: step(2, ({ tabs }) => tabs.map(({ app }) => sendWaitingMessages(app))),
  giveUpServer: pause(1, async ({ tabs }) => {
    // Whoever decides that in one window has long stopped writing in another.
    await sleep(SAVED_MS);
    await Promise.all(tabs.map(({ app }) => returnWaitingMessages(app)));
    await sleep(SAVED_MS);
  }),

  refuseMessage: step(2, ({ service }) =>
    service.switches.fail({ target: 'session.SendMessage', status: 504 }),
  ),
  pressRetry: step(2, ({ tab }) => tab.failed().map((item) => tab.sendAgain(item))),
  pressRemove: step(1, ({ tab }) =>
    tab.failed().map(({ sessionId, clientMsgId }) => tab.app.outbox.remove(sessionId, clientMsgId)),
  ),
};
