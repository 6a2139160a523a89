import { selectPendingApprovals } from '@qd/core/stores/approvals.ts';
import { archiveSessions } from '@qd/web-user/app/session-actions/archiveSessions.ts';
import { moveSession } from '@qd/web-user/app/session-actions/moveSession.ts';
import { isSessionBusy } from '@qd/web-user/app/sessions/sessionState.ts';
import type { Form } from '@qd/web-user/app/typed/index.ts';
import * as fc from 'fast-check';
import { inChat, pause, sleep, step, withChat, type StepKind } from './stepKinds.ts';
import { WISHES } from './wishes.ts';

const LOSABLE = [
  'messaging.FetchMessages',
  'notify.ListNotifications',
  'notify.MarkRead',
  'schedule.DeleteSchedule',
  'schedule.ListSchedules',
  'schedule.RunNow',
  'schedule.Toggle',
  'schedule.UpsertSchedule',
  'session.AnswerApproval',
  'session.Archive',
  'session.Delete',
  'session.EditMessage',
  'session.GetSession',
  'session.ListQueuedMessages',
  'session.ListRecentSessions',
  'session.Pin',
  'session.Rename',
  'session.Restore',
  'session.SendMessage',
  'session.StopTurn',
  'session.Unpin',
  'session.WithdrawQueuedMessage',
  'workspace.GetSidebarPrefs',
  'workspace.UpdateSidebarPrefs',
] as const;
/** What pages read by themselves. */
export const READS = [
  ...LOSABLE.filter((name) => /\.(Fetch|Get|List)/.test(name)),
  'project.ListProjects',
] as const;
const lose = (cut: 'before' | 'after') =>
  step(3, ({ service, n }) => service.switches.fail({ target: LOSABLE[n % LOSABLE.length]!, cut }));

/** All that a user can do, and all that can go wrong meanwhile. */
export const STEPS = {
  ...WISHES,
  create: step(2, ({ tab, projects, n }) =>
    tab.app.api.call('session.CreateSession', { project_id: [...projects, undefined][n % 3] }),
  ),
  look: inChat(3, () => {}),

  send: inChat(4, (chat, { newText }) => chat.say(newText())),
  ask: inChat(1, (chat, { newText }) => chat.say(`#permission ${newText()}`)),
  queue: inChat(3, (chat, { newText }) => chat.say(newText(), 'queue')),
  write: inChat(3, (chat, { newText }) => chat.write(newText())),
  edit: inChat(2, ({ conversation }, { n, newText }) => {
    const said = conversation
      .getState()
      .conv.persisted.filter(
        ({ type, payload }) =>
          type === 'message' && (payload as { role?: string } | undefined)?.role === 'user',
      );
    const { seq } = said[n % said.length] ?? {};
    return seq && conversation.operations.editMessage(seq, newText());
  }),
  changeQueue: inChat(2, ({ queue: { store, operations } }, { n, newText }) => {
    const ids = store.getState().items.map(({ clientMsgId }) => clientMsgId);
    const id = ids[n % ids.length];
    if (!id) return undefined;
    const changes = [
      () => operations.withdraw(id),
      () => operations.update(id, newText()),
      () => operations.reorder(ids.toReversed()),
      () => operations.resumeAll(),
    ];
    return changes[n % changes.length]!();
  }),
  stop: inChat(2, ({ conversation }) => {
    const { session } = conversation.getState();
    return session && isSessionBusy(session.state) && conversation.operations.stop();
  }),
  answer: inChat(3, ({ id, conversation }, { tab, n }) => {
    const [request] = selectPendingApprovals(id)(tab.app.stores.approvals.getState());
    const decision = n % 2 === 0 ? 'allow' : 'deny';
    return request && conversation.operations.answer(request, { decision });
  }),

  rename: withChat(3, (id, { tab, newText }) => tab.actions.rename(id, newText())),
  pin: withChat(2, (id, { tab, n }) => tab.actions.pin(id, n % 2 === 0)),
  archive: withChat(2, (id, { tab }) =>
    archiveSessions(tab.context, [tab.app.stores.sessions.getState().byId.get(id)!]),
  ),
  restore: step(2, ({ service, tab }) => {
    const archived = [...service.state.sessions.values()].find(
      ({ session: { state, workspace_id } }) =>
        state === 'archived' && workspace_id === tab.workspaceId,
    );
    const { session_id } = archived?.session ?? {};
    return session_id && tab.app.api.call('session.Restore', { session_id });
  }),
  remove: withChat(1, (id, { tab }) => tab.listed().length > 1 && tab.actions.remove(id)),
  move: withChat(3, (id, { tab, projects, n }) =>
    moveSession(tab.context, id, [...projects, null][n % 3]!),
  ),
  undo: step(2, ({ tab }) => tab.undo()),

  read: inChat(3, ({ id }, { tab }) => {
    const { last_seq = 0 } = tab.app.stores.sessions.getState().byId.get(id) ?? {};
    tab.app.realtime.markRead(id, last_seq);
    tab.sync.markSeen(id, last_seq);
  }),
  mark: withChat(2, (id, { tab, n }) => tab.actions.setUnread(id, n % 2 === 0)),
  notify: step(2, ({ service, tab: { userId }, newText, noteNews }) => {
    const news = { kind: 'alert', title: newText(), user_id: userId };
    noteNews(service.switches.notify(news).notification_id);
  }),
  readNews: step(2, ({ tab: { inbox }, n }) => {
    const { items } = inbox.getState();
    const some = items.slice(0, n % 3).map(({ notification_id }) => notification_id);
    return inbox.markRead(some.length > 0 ? some : 'all');
  }),

  setTimer: inChat(2, async ({ timers }, { newText }) => {
    const prompt = newText();
    const form = { prompt, mode: 'cron', minutes: 0, cron: '0 12 1 1 *' } as const;
    const addOnce: Form<object>['addOnce'] = (add) => add({ idempotencyKey: prompt, retry: true });
    // Whoever is told that it failed tries again.
    const { ok } = await timers.actions.create(form, addOnce);
    if (!ok) await timers.actions.create(form, addOnce);
  }),
  changeTimer: inChat(3, async ({ timers }, { n, noteRun }) => {
    const tasks = timers.list.getState().data ?? [];
    const task = tasks[n % tasks.length];
    if (!task) return;
    const actions = ['run', 'toggle', 'renew', 'remove'] as const;
    const action = actions[n % actions.length]!;
    if (action === 'run') noteRun(task.name);
    const { ok } = await timers.actions[action](task);
    if (!ok && action === 'run') await timers.actions.run(task);
  }),

  loseAnswer: lose('after'),
  loseRequest: lose('before'),
  cut: step(2, ({ service }) => service.switches.cutSockets()),
  reload: pause(2, ({ reload }) => reload()),
  restart: pause(1, ({ restart }) => restart()),
  restartSlowly: pause(1, ({ restartSlowly }) => restartSlowly()),
  wait: pause(4, ({ n }) => sleep(n * 10)),
  settleIn: pause(1, () => sleep(3000)),
} satisfies Record<string, StepKind>;

export const arbitraryStep = fc.record({
  does: fc.oneof(
    ...Object.entries(STEPS).map(([does, { weight }]) => ({
      weight,
      arbitrary: fc.constant(does as keyof typeof STEPS),
    })),
  ),
  tab: fc.nat(2),
  n: fc.nat(45),
});
export type Step = typeof arbitraryStep extends fc.Arbitrary<infer Value> ? Value : never;
