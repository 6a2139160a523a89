/*
 * Exercises the chat search in a real browser against a faked service. openSearch renders it with
 * stub callbacks and a switchable connection, and options turns the rows into short strings, so
 * that each test can type or press keys and compare the whole list at once. The tests cover
 * matching and key selection, a list that changes under the selection, Enter before the list has
 * caught up, the service's own search, and the placing of the window.
 */
import { NetworkError } from '@qd/core/api/errors.ts';
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { at, chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';
import { SidebarSearch } from './SidebarSearch.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

/**
 * Given out of order on purpose of the tests: by activity the list reads new (9), bare (7), old
 * (1), and the archived one stays out, which leaves three rows.
 */
const sessions = [
  chat('old', 1, { title: 'Fix the map', project_id: 'p1', state: 'waiting' }),
  chat('new', 9, { title: 'Harbor lights', project_id: '', standalone: true }),
  chat('gone', 8, { title: 'Harbor ferry', project_id: '', state: 'archived' }),
  chat('bare', 7, { title: '', project_id: '', standalone: true, state: 'running' }),
];

/**
 * Absent from the plain list, so it can appear only through a service search for "plans".
 */
const older = chat('older', 0, { title: 'Harbor plans', project_id: '', standalone: true });

async function openSearch() {
  const onOpen = vi.fn();
  const onClose = vi.fn();
  const anchor = { current: null };
  // An object, so that a test can cut the connection after the service has been set up: the answer
  // reads it at each call.
  const connection = { isDown: false };
  const { show, app, bodiesOf } = await openSidebar({
    answers: {
      'session.ListRecentSessions'({ q }) {
        if (connection.isDown) throw new NetworkError();
        if (!q) return { sessions };
        return { sessions: q === 'plans' ? [older] : [] };
      },
    },
  });
  await show(<SidebarSearch anchor={anchor} onOpen={onOpen} onClose={onClose} />);
  // Calls without a search text, such as those that load the lists, are dropped here.
  const asked = () => bodiesOf('session.ListRecentSessions').flatMap(({ q }) => q ?? []);
  return { app, onOpen, onClose, connection, asked };
}
const options = () =>
  screen.queryAllByRole('option').map((option) => {
    // The title stands in the b element and the project with the status in the small one. A
    // trailing " <" marks the selected row, as in "New chat (Running) <".
    const [title, line] = [...option.querySelectorAll('b, small')].map((part) => part.textContent);
    return `${title} (${line})${option.ariaSelected === 'true' ? ' <' : ''}`;
  });

it('finds chats by their title or their project, and opens the chosen one by key', async () => {
  const { onOpen, onClose } = await openSearch();
  expect(options()).toHaveLength(3);
  await userEvent.keyboard('harbor');
  // The list may follow the typing a moment later.
  await vi.waitFor(() =>
    expect(options()).toEqual([
      'Harbor lights (Done) <',
      'Fix the map (Harbor · Waiting for your approval)',
    ]),
  );
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect([onClose.mock.calls.length, onOpen.mock.calls]).toEqual([1, [['old']]]);
});

it('opens the chat that the user has gone to, also when a busy one has moved above it', async () => {
  const { app, onOpen } = await openSearch();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(options()[1]).toBe('New chat (Running) <');
  // Activity 10 passes the 9 of "new", so this chat jumps from third to first and pushes the
  // selected row from index 1 to 2. The selection must follow the chat, not the index.
  const busy = { ...sessions[0]!, last_activity_at: at(10), revision: 2 };
  await act(async () => app.stores.sessions.upsertSessions([busy]));
  expect(options()).toEqual([
    'Fix the map (Harbor · Waiting for your approval)',
    'Harbor lights (Done)',
    'New chat (Running) <',
  ]);
  await userEvent.keyboard('{Enter}');
  expect(onOpen.mock.calls).toEqual([['bare']]);
});

it('opens what was typed last, even before the list shows it', async () => {
  const { onOpen } = await openSearch();
  const field = screen.getByRole('combobox');
  // Both events share one act, so Enter arrives while the deferred list still belongs to the empty
  // query. Taking the first row shown would open "new" instead of "bare", which matches by its
  // label for a missing title.
  act(() => {
    fireEvent.change(field, { target: { value: 'new chat' } });
    fireEvent.keyDown(field, { key: 'Enter' });
  });
  expect(onOpen.mock.calls).toEqual([['bare']]);
});

const heard = () => document.querySelector('.announced')?.textContent;

it('has the service find what the lists no longer hold, and says when it can’t', async () => {
  const { onOpen, connection, asked } = await openSearch();
  // At once: on a busy machine, typing pauses long enough for a search of its first letter.
  await userEvent.fill(screen.getByRole('combobox'), 'plans');
  await vi.waitFor(() => expect(options()).toEqual(['Harbor plans (Done) <']));
  expect(asked()).toEqual(['plans']);
  connection.isDown = true;
  await userEvent.keyboard('?');
  await screen.findByText(/connect/i);
  await expect.poll(heard).toMatch(/connect/i);
  // The service still fails at this point, so "older" can only come from its earlier answer,
  // matched again with the shortened text.
  await userEvent.keyboard('{Backspace}{Enter}');
  expect(onOpen.mock.calls).toEqual([['older']]);
});

it('stands in the middle of the window while its button is out of view', async () => {
  await openSearch();
  const { left, right, top } = screen.getByRole('dialog').getBoundingClientRect();
  // The anchor is null here. Equal space on the left and right means centred; closeTo allows for
  // fractions of a pixel.
  expect([left, top]).toEqual([expect.closeTo(1200 - right), 56]);
  await userEvent.keyboard('nothing like it');
  await screen.findByText('No matching chats');
  await expect.poll(heard).toContain('No matching chats');
  await act(() => page.viewport(800, 600));
  await vi.waitFor(() => {
    const box = screen.getByRole('dialog').getBoundingClientRect();
    expect(box.left).toBe(800 - box.right);
  });
});
