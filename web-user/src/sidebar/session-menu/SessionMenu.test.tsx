/*
 * Drives a chat's menu through a faked sidebar, mostly as opened from a row and once as on the
 * chat's own page. openMenu lists a chat called "Tea shop" beside another and clicks its actions
 * button; item and choose then find and click entries by the start of their name. The tests check
 * which entries are offered or turned off and why, then follow deleting, archiving, restoring and
 * exporting through to the list, the path and the toasts.
 */
import type { Session } from '@qd/contracts/session.ts';
import { act, fireEvent, screen } from '@testing-library/react';
import { createRef } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar, type OpenSidebarOptions } from '#testing/openSidebar.tsx';
import { RowSessionMenu } from './RowSessionMenu.tsx';
import { SessionMenu } from './SessionMenu.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

/**
 * The fields override the first chat, so each test can set its state or project. The answers
 * replace or add replies of the faked service.
 */
async function openMenu(
  fields: Partial<Session> = {},
  answers: OpenSidebarOptions['answers'] = {},
) {
  const sidebar = await openSidebar({
    answers,
    sessions: [chat('s1', 2, { title: 'Tea shop', ...fields }), chat('s2', 1)],
    rowMenu: (request) => <RowSessionMenu {...request} />,
  });
  fireEvent.click(screen.getByRole('button', { name: 'Actions for Tea shop' }));
  return {
    ...sidebar,
    toasts: () => sidebar.toast.mock.calls.map(([text]) => text as string),
    // Matches the row's button by its exact name, so the "Actions for Tea shop" button doesn't
    // count.
    isListed: () => screen.queryByRole('button', { name: 'Tea shop' }) !== null,
  };
}
/** Its keys may follow the name. */
const item = (name: string) => screen.queryByRole('menuitem', { name: new RegExp(`^${name}`) });
/**
 * The async act lets the updates that follow from the click settle before the test goes on. An
 * entry that isn't there makes the click throw, so a wrong name fails right here.
 */
const choose = (name: string) => act(async () => void fireEvent.click(item(name)!));

it.each<{ chat: Partial<Session>; entry: string; within?: string; state: string }>([
  { chat: {}, entry: 'Delete permanently', state: 'there' },
  {
    chat: { state: 'waiting' },
    entry: 'Delete permanently',
    state: 'You can delete this after the task finishes or is stopped',
  },
  { chat: {}, within: 'Copy', entry: 'Copy working directory', state: 'there' },
  {
    chat: { standalone: true, project_id: '' },
    within: 'Copy',
    entry: 'Copy working directory',
    state: 'absent',
  },
  {
    chat: {},
    within: 'Copy',
    entry: 'Copy as Markdown',
    state: 'Open this chat to copy it as Markdown',
  },
  {
    chat: {},
    within: 'Fork',
    entry: 'Fork chat in same worktree',
    state: 'Open this chat to fork it',
  },
  { chat: {}, entry: 'Export as .cshare', state: 'there' },
])('offers "$entry" as it can be done: $state', async ({ chat: fields, within, entry, state }) => {
  await openMenu(fields);
  // Entries of a submenu can be found only after the submenu has been opened.
  if (within) await choose(within);
  const found = item(entry);
  const isOff = found?.ariaDisabled === 'true';
  // Folds three outcomes into one string: "absent" without an entry, "there" for one that can be
  // chosen, and otherwise the reason that a turned-off entry gives as its description.
  expect(found ? (isOff ? found.getAttribute('aria-description') : 'there') : 'absent').toBe(state);
});

it('asks before it deletes', async () => {
  const { app, bodiesOf, isListed, toasts } = await openMenu();
  // Refuses just the first question. The second deletion below gets the fake platform's usual
  // answer, which lets it go through.
  vi.mocked(app.platform.confirm).mockResolvedValueOnce(false);
  await choose('Delete permanently');
  expect([bodiesOf('session.Delete'), isListed(), toasts()]).toEqual([[], true, []]);

  // Choosing an entry has closed the menu, so it must be opened anew.
  fireEvent.click(screen.getByRole('button', { name: 'Actions for Tea shop' }));
  await choose('Delete permanently');
  expect([isListed(), toasts()]).toEqual([false, ['Deleted']]);
});

it('leaves the page of a chat that it archives, and brings the chat back', async () => {
  const { isListed, toast, path } = await openMenu();
  // Opens the chat's page first, as the archiving has to lead away from it: the path goes from
  // /sessions/s1 to /.
  fireEvent.click(screen.getByRole('button', { name: 'Tea shop' }));
  expect(path()).toBe('/sessions/s1');
  await choose('Archive');
  expect([path(), isListed()]).toEqual(['/', false]);

  // The toast's second argument carries the action that undoes the archiving. It is called
  // directly, since the toast function is a mock and draws no button.
  const [text, { action }] = toast.mock.lastCall as [string, { action: { onClick: () => void } }];
  expect(text).toBe('Archived “Tea shop”');
  await act(async () => action.onClick());
  expect(isListed()).toBe(true);
});

it('brings an archived chat back from its own page', async () => {
  const archived = chat('s1', 2, { title: 'Tea shop', state: 'archived' });
  const { show } = await openSidebar({ sessions: [archived] });
  // Rendered without isInList and without a row, because an archived chat has none in the list.
  // The menu has to work from the session it is given.
  await show(<SessionMenu session={archived} anchor={createRef()} onClose={() => {}} />);
  expect(item('Archive')).toBeNull();
  await choose('Restore');
  // Throws if the row is missing, so this lookup is itself the check that the chat is listed
  // again.
  screen.getByRole('button', { name: 'Tea shop' });
});

it('saves a chat as a file, but follows no address that could do more', async () => {
  // Records every click that reaches the document and cancels its default, so that no download or
  // navigation disturbs the test page.
  const clicked = vi.fn((event: Event) => event.preventDefault());
  document.addEventListener('click', clicked);
  // Read by the answer at each call, so assigning a new value below changes what the second export
  // gets.
  let download_url = 'https://files.example.com/tea.cshare';
  const { toasts } = await openMenu(
    {},
    { 'session.ExportSessionShare': () => ({ download_url, filename: 'tea.cshare' }) },
  );
  // Keeps only clicks on links. Those on the menu's own buttons are recorded too, but have no
  // address.
  const addresses = () =>
    clicked.mock.calls.flatMap(([{ target }]) =>
      target instanceof HTMLAnchorElement ? target.href : [],
    );
  await choose('Export as .cshare');
  expect(toasts()).toEqual(['Exporting…', 'Exported tea.cshare']);

  download_url = 'javascript:alert(1)';
  fireEvent.click(screen.getByRole('button', { name: 'Actions for Tea shop' }));
  await choose('Export as .cshare');
  // Two exports, yet one address: the link with the script scheme was never clicked.
  expect(addresses()).toEqual(['https://files.example.com/tea.cshare']);
  // Left in place, the listener would go on cancelling clicks in whatever runs later on this
  // document.
  document.removeEventListener('click', clicked);
});
