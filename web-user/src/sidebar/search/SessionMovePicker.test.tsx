/*
 * Tests the picker that moves a chat: which places it lists, what it says about each, and how
 * search and Enter choose one. `openPicker` shows it within a whole sidebar, and `items` turns the
 * menu into plain lines to compare.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';
import { SessionMovePicker } from './SessionMovePicker.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

/**
 * One project for each case: two repositories, an upload, no sources, one still being created and
 * one that is local.
 */
const projects: Project[] = [
  {
    ...{ project_id: 'p1', name: 'Harbor' },
    sources: ['a/x', 'a/y'].map((repo_full_name) => ({ kind: 'github', repo_full_name })),
  },
  { project_id: 'p2', name: 'Maps', sources: [{ kind: 'upload', path: 'maps' }] },
  { project_id: 'p3', name: 'Tides' },
  { project_id: 'p4', name: 'Boats', state: 'creating' },
  { project_id: 'p5', name: 'Notes', run_location: 'local', dir: '~/notes' },
];

/**
 * Without `onNewProject` the item for a new project is missing.
 */
async function openPicker(session: Session, onNewProject?: () => void) {
  const onClose = vi.fn();
  const anchor = { current: document.body };
  const sidebar = await openSidebar({ sessions: [session], projects });
  await sidebar.show(
    <SessionMovePicker
      session={session}
      anchor={anchor}
      onClose={onClose}
      onNewProject={onNewProject}
    />,
  );
  return { ...sidebar, onClose };
}
/**
 * Writes an item as "name: line", or just its text if it has no such parts, with "- " before one
 * that is disabled.
 */
const items = () =>
  screen.getAllByRole('menuitem').map((item) => {
    const words = [...item.querySelectorAll('.lb > *')].map((part) => part.textContent);
    const text = words.length > 0 ? words.join(': ') : item.textContent;
    return `${item.ariaDisabled ? '- ' : ''}${text}`;
  });

it('says where a chat can go and why not elsewhere, and takes the first fitting place', async () => {
  const session = chat('s1', 1, { title: 'Chat', project_id: 'p1' });
  const { toast, onClose, app } = await openPicker(session, () => {});
  expect(items()).toEqual([
    '- Harbor: a/x, a/y',
    'Maps: Uploaded · maps',
    'Tides: Created in cloud',
    '- Boats: This project is still being set up',
    expect.stringMatching(/^- Notes: Chats/),
    'Move to Recents',
    'New project',
  ]);

  // Also found by where it comes from. What can't be chosen is passed over.
  await userEvent.keyboard('a');
  // "a" is in "Harbor" and in "Maps". Harbor still comes first in the list, but the chat is there
  // already, so Enter takes Maps.
  expect(items().slice(0, 2)).toEqual(['- Harbor: a/x, a/y', 'Maps: Uploaded · maps']);
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(toast.mock.lastCall?.[0]).toBe('Moved to Maps'));
  expect(onClose).toHaveBeenCalledOnce();
  // The chat has left one group and stands in the other.
  expect(app.stores.sidebar.getState().groups).toMatchObject({
    'cloud:p1': [],
    'cloud:p2': ['s1'],
  });
});

it('offers no way to Recents from there', async () => {
  // A chat without a project is in Recents already.
  await openPicker(chat('s1', 1, { project_id: '', standalone: true }));
  expect(items()).not.toContain('Move to Recents');
  // Matches no name and no source, so the list gives its text for a search without results.
  await userEvent.keyboard('zzz');
  expect(screen.getByText('No matching projects')).toBeTruthy();
});
