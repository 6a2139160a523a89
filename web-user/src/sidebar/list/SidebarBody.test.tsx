/*
 * Drives the whole sidebar in a real browser page, on fake sessions and a fake service that
 * `openSidebar` sets up. The tests change state as the app would, through stream events, stores
 * and clicks, and then mostly compare the list as plain text, which `rows` reads from the DOM.
 * Focus, path and stored tasks are checked beside it. State changes run inside `act`, so that
 * React has drawn them before the DOM is read.
 */
import type { CreateSessionRequest } from '@qd/contracts/session.ts';
import { ingestApprovals } from '@qd/core/stores/approvals.ts';
import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { pendingTasksOf } from '#app/tasks/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';

beforeEach(async () => {
  // The tests find buttons and marks by their English words, so the language has to be set before
  // each one.
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

/** The rows in view, each with the words of its mark. */
function rows(): string[] {
  // The line for showing more or less counts as a row too, but the note in an empty list doesn't.
  return [...document.querySelectorAll('.sb-list > li:not(.sb-empty)')].map((row) => {
    const mark = row.querySelector('.mk');
    // A mark that is only a sign has no text, so its label stands in. Without either, the row is
    // given by its title alone.
    const words = mark?.textContent || mark?.ariaLabel;
    const title = row.querySelector('button')?.firstChild?.textContent ?? '';
    return words ? `${title}: ${words}` : title;
  });
}
/**
 * Throws unless exactly one button fits. A string has to be the whole name, so `Chat` doesn't find
 * `Actions for Chat`.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });

it('tells of each chat what matters most now', async () => {
  const { app, emitState } = await openSidebar({
    heldIds: new Set(['held']),
    sessions: [
      chat('asks', 9, { title: 'Asks', state: 'running', project_id: '' }),
      chat('held', 8, { title: 'Held', state: 'running', project_id: '' }),
      chat('works', 7, { title: 'Works on', background_subagents: 2, project_id: '' }),
      chat('read', 6, { title: 'Read', last_seq: 4, project_id: '' }),
      chat('new', 5, { title: '', title_pending: true, project_id: '' }),
    ],
  });
  // This chat is also running, so the test shows that a request for approval outweighs that. In
  // the same way, being held outweighs running for the second chat.
  const approval = fakeEvent(1, 'approval', { approval_id: 'a1' }, { session_id: 'asks' });
  act(() => {
    ingestApprovals(app.stores.approvals, 'asks', [approval]);
    emitState({
      ...{ stream: 'session_state', type: 'idle', session_id: 'new' },
      payload: { session_id: 'new', standalone: true, title: 'Named', last_seq: 3, revision: 2 },
    });
  });
  expect(rows()).toEqual([
    'Asks: Needs input',
    'Held: Paused — you are using the cloud server',
    'Works on: Running in background',
    'Read',
    'Named: Done — not viewed yet',
  ]);
});

it('shows the newest chats of a project, and a mark for those that it keeps back', async () => {
  const sessions = [1, 2, 3, 4, 5, 6, 7].map((n) => chat(`s${n}`, 60 - n, { title: `Chat ${n}` }));
  // The seventh chat lies beyond the five that are shown, so its mark can only turn up on the line
  // that stands for the hidden ones.
  sessions[6]!.state = 'waiting';
  await openSidebar({ sessions });
  expect(rows()).toEqual([
    ...['Chat 1', 'Chat 2', 'Chat 3', 'Chat 4', 'Chat 5'],
    'Show more: Needs input',
  ]);

  // Opened by keyboard, because the focus has to go on to the first chat that appears, `Chat 6`.
  button(/^Show more/).focus();
  await userEvent.keyboard('{Enter}');
  // Seven chats and the line for showing less.
  expect(rows()).toHaveLength(8);
  expect(document.activeElement?.textContent).toBe('Chat 6');
  fireEvent.click(button('Show less'));
  fireEvent.click(button('Collapse Harbor'));
  expect(rows()).toEqual([]);
  // With the project folded, its head carries the mark of the waiting chat.
  expect(document.querySelector('.sb-ph .mk')?.textContent).toBe('Needs input');
});

it('leaves the focus to the next chat when one goes', async () => {
  const sessions = [1, 2, 3].map((n) => chat(`s${n}`, 60 - n, { title: `Chat ${n}` }));
  const { emitState } = await openSidebar({ sessions });
  button('Chat 2').focus();
  act(() =>
    emitState({
      ...{ stream: 'session_state', type: 'archived', session_id: 's2' },
      payload: { session_id: 's2', state: 'archived', revision: 2 },
    }),
  );
  // Waits, since the focus may move only after the row has gone. It goes to the chat below, not to
  // the one above.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Chat 3'));
  expect(rows()).toEqual(['Chat 1', 'Chat 3']);
});

it('opens a chat here or, with a key, in a tab of its own', async () => {
  // Keeps the browser from really opening a tab, and records the address asked for.
  const openTab = vi.spyOn(window, 'open').mockReturnValue(null);
  const { path } = await openSidebar({ sessions: [chat('s1', 1, { title: 'Chat' })] });
  fireEvent.click(button('Chat'), { ctrlKey: true });
  // The path stays at `/`, as the chat opens elsewhere. The pattern is bound only to the end, so
  // it doesn't depend on where the page is served.
  expect([path(), openTab.mock.lastCall?.[0]]).toEqual([
    '/',
    expect.stringMatching(/#\/sessions\/s1$/),
  ]);
  fireEvent.click(button('Chat'));
  expect([path(), button('Chat').ariaCurrent]).toEqual(['/sessions/s1', 'page']);
});

it('never takes a failure for an empty account', async () => {
  // With neither projects nor chats, the banner is all that `Sidebar` returns. That is why the row
  // for adding a project is missing although `onAddProject` is given.
  const { service } = await openSidebar({ onAddProject: () => {}, projects: [], isDown: true });
  expect(screen.getByRole('alert').textContent).toContain('No connection');
  expect(screen.queryByText('Import from GitHub')).toBeNull();
  // The service has to be up again before the click, because the retry loads at once.
  service.isDown = false;
  service.sessions = [chat('s1', 1, { title: 'Chat' })];
  await act(async () => button('Retry').click());
  expect([rows(), screen.queryByRole('alert')]).toEqual([['Chat'], null]);
});

it('shows a task that wasn’t sent also in a folded project, and says why', async () => {
  // Shares the key `k1` with the task's `creation`, which is how the two are known to belong
  // together.
  const sessions = [chat('s1', 1, { title: '', client_request_id: 'k1' })];
  const { app, toast } = await openSidebar({ sessions });
  const tasks = pendingTasksOf(app, 'u1');
  const task = {
    ...{ id: 't1', group: 'p1', form: {}, pressedAt: 1, status: 'failed' as const },
    why: { zh: '', en: 'Not sent: You’re offline' },
    msgs: [{ clientMsgId: 'm1', text: 'Plant a tree', at: '', staged: [] }],
    creation: { key: 'k1', request: {} as CreateSessionRequest },
  };
  act(() => tasks.put(task));
  // The session that was made for it has no row beside it.
  expect(rows()).toEqual(['Plant a tree: Not sent: You’re offline']);
  fireEvent.click(button('Collapse Harbor'));
  // The row left is the failed task. An ordinary chat would be hidden with its project.
  expect(rows()).toHaveLength(1);

  fireEvent.click(button('Actions for Plant a tree'));
  await act(async () => screen.getByRole('menuitem', { name: 'Remove' }).click());
  expect([rows(), tasks.get()]).toEqual([[], []]);
  // Runs the action offered by the last toast, which brings the task back. It is still failed but
  // has lost its `creation`, and with it the key `k1`.
  await act(async () => toast.mock.lastCall?.[1].action.onClick());
  expect(tasks.get()).toMatchObject([{ id: 't1', status: 'failed', creation: undefined }]);
});
