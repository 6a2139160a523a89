/*
 * Drives the whole sidebar in a real browser with synthetic drag events and checks where chats and
 * projects end up. `open` renders it with the fixed projects and chats below, `drag` plays a full
 * gesture through `send`, and the tests then read the store's groups, the order of the group
 * elements or the toasts. Whether a drop happens depends on the page taking the dragover, as in a
 * browser. The last test makes the same moves by menu, to show that it obeys the limits of
 * dragging.
 */
import type { Project } from '@qd/contracts/project.ts';
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';

beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

const local = { run_location: 'local', local_device_id: 'd1' };
/**
 * Covers the cases that the rules tell apart: a pinned project, three plain ones to reorder and a
 * local one. Unmoved, the cloud projects show as top, p1, p2, p3.
 */
const projects: Project[] = [
  { project_id: 'top', name: 'Top', pinned: true },
  { project_id: 'p1', name: 'Harbor', updated_at: '3' },
  { project_id: 'p2', name: 'Maps', updated_at: '2' },
  { project_id: 'p3', name: 'Tides', updated_at: '1' },
  { project_id: 'far', name: 'Notes', ...local },
];
/**
 * `kid` was started from `s1` and has to travel with it; `s3` has no project and sits in Recents.
 */
const sessions = [
  chat('s1', 9, { title: 'Parent', project_id: 'p1' }),
  chat('kid', 8, { title: 'Kid', project_id: 'p1', spawned: true, parent_session_id: 's1' }),
  chat('s2', 7, { title: 'Pinned one', project_id: 'p2', pinned: true }),
  chat('s3', 6, { title: 'Loose', project_id: '', standalone: true }),
];

async function open() {
  // Keeps what an earlier test left in storage from changing this sidebar.
  localStorage.clear();
  const sidebar = await openSidebar({ projects, sessions });
  const { app } = sidebar;
  // A function, so that each call reads the groups as they are by then.
  return { ...sidebar, groups: () => app.stores.sidebar.getState().groups };
}

const group = (id: string) => document.querySelector<HTMLElement>(`[data-group="${id}"]`)!;
const head = (id: string) => group(id).querySelector<HTMLElement>('.sb-ph, .sb-hd')!;
const row = (name: string) => screen.getByRole('button', { name });

/** Sends one event of a drag, and tells whether the page takes the drop there. */
function send(type: string, target: Element, dataTransfer: DataTransfer, isLow = false): boolean {
  const { top, bottom, left } = target.getBoundingClientRect();
  // Two pixels inside the upper or lower edge, since the half of the target decides whether a
  // project lands before or after it.
  const clientY = isLow ? bottom - 2 : top + 2;
  const event = { bubbles: true, cancelable: true, clientX: left + 2, clientY, dataTransfer };
  let isTaken = false;
  act(() => {
    // `dispatchEvent` returns false when a handler called `preventDefault`, which is how a page
    // accepts a drop. The event has to be cancelable for this to show.
    isTaken = !target.dispatchEvent(new DragEvent(type, event));
  });
  return isTaken;
}

async function drag(source: Element, target: Element, isLow = false): Promise<void> {
  // One `DataTransfer` serves the whole gesture, so what dragstart writes is there for the later
  // events.
  const data = new DataTransfer();
  send('dragstart', source, data);
  const isTaken = send('dragover', target, data, isLow);
  if (isTaken) send('drop', target, data, isLow);
  // As the browser does when nobody has taken it.
  else send('dragleave', target, data);
  send('dragend', source, data);
  // Lets promises started by the drop settle before the test looks.
  await act(async () => {});
}

describe('a dragged chat', () => {
  it('goes to the project or to Recents, with the chats that agents started from it', async () => {
    const { groups, toast } = await open();
    await drag(row('Parent'), head('cloud:p2'));
    expect(groups()).toMatchObject({ 'cloud:p1': [], 'cloud:p2': ['s1', 'kid'] });
    await drag(row('Parent'), head('recent'));
    // The moved chats arrive with the parent ahead of its child, before the `s3` that was there.
    expect(groups()).toMatchObject({ 'cloud:p2': [], recent: ['s1', 'kid', 's3'] });
    expect(toast.mock.calls.map(([text]) => text)).toEqual(['Moved to Maps', 'Moved to Recents']);
  });

  it.each([
    { to: 'local:far', says: [expect.stringMatching(/^Chats can’t be moved into/)] },
    { to: 'cloud:p1', says: [], why: 'it is there' },
    { to: 'pinned', says: [], why: 'pins are no place' },
  ])('stays where it is over $to', async ({ to, says }) => {
    const { groups, toast } = await open();
    const before = groups();
    await drag(row('Parent'), head(to));
    expect([groups(), toast.mock.calls.map(([text]) => text)]).toEqual([before, says]);
    // No mark of the drag may stay behind, whether or not the chat moved.
    expect(document.querySelector('[class*="mv-"]')).toBeNull();
  });

  it.each([
    { what: 'project', fold: 'Collapse Maps', over: () => head('cloud:p2') },
    { what: 'part', fold: 'Cloud projects', over: () => screen.getByText('Cloud projects') },
  ])('opens a folded $what on which it rests', async ({ fold, over }) => {
    await open();
    // A folded part hides its groups, while a folded project clears its own `open`, so both are
    // asked.
    const isOpen = () => !group('cloud:p2').hidden && group('cloud:p2').dataset.open === '1';
    fireEvent.click(screen.getByRole('button', { name: fold }));
    expect(isOpen()).toBe(false);
    const data = new DataTransfer();
    send('dragstart', row('Loose'), data);
    send('dragover', over(), data);
    // Opening takes a moment of rest, so the test waits for it instead of looking at once.
    await vi.waitFor(() => expect(isOpen()).toBe(true));
    // The drag is still going on: the local project shows that it won't take this cloud chat.
    expect(group('local:far').className).toContain('mv-no');

    // Escape ends the drag without a drop, and its marks have to go as well.
    act(() => void fireEvent.keyDown(document.body, { key: 'Escape' }));
    expect(document.querySelector('[class*="mv-"]')).toBeNull();
  });
});

/**
 * Reads the order from the page and not from the store: "cloud:p1" becomes "p1".
 */
const shown = () =>
  [...document.querySelectorAll<HTMLElement>('[data-group^="cloud:"]')].map(
    ({ dataset }) => dataset.group!.split(':')[1],
  );

describe('a dragged project', () => {
  it.each([
    { id: 'p1', to: 'p3', isLow: true, order: ['top', 'p2', 'p3', 'p1'] },
    { id: 'p3', to: 'p1', isLow: false, order: ['top', 'p3', 'p1', 'p2'] },
    { id: 'p3', to: 'p1', isLow: true, order: ['top', 'p1', 'p3', 'p2'] },
  ])('lands beside $to, lower half: $isLow', async ({ id, to, isLow, order }) => {
    await open();
    await drag(head(`cloud:${id}`), head(`cloud:${to}`), isLow);
    expect(shown()).toEqual(order);
  });

  it.each([
    { to: 'cloud:top', says: 'Pinned projects always stay on top' },
    { to: 'local:far', says: 'Reorder cloud projects within their own section' },
  ])('is refused by $to, which says why', async ({ to, says }) => {
    const { toast } = await open();
    await drag(head('cloud:p2'), head(to));
    // The order has to be untouched, and the toast has to be called with the reason as its single
    // argument.
    expect([shown(), toast.mock.lastCall]).toEqual([['top', 'p1', 'p2', 'p3'], [says]]);
  });

  it('doesn’t fold when it is let go', async () => {
    await open();
    await drag(head('cloud:p1'), head('cloud:p3'), true);
    // Stands for the click that may follow the release of the pointer; it must not fold the
    // project that was just moved.
    fireEvent.click(screen.getByRole('button', { name: 'Collapse Harbor' }));
    expect(group('cloud:p1').dataset.open).toBe('1');
  });
});

it('moves a project by its menu, as far as dragging would', async () => {
  await open();
  const choose = async (project: string, name: string) => {
    fireEvent.click(screen.getByRole('button', { name: `Actions for ${project}` }));
    await act(async () => void fireEvent.click(screen.getByRole('menuitem', { name })));
  };
  await choose('Harbor', 'Move down');
  expect(shown()).toEqual(['top', 'p2', 'p1', 'p3']);
  await choose('Tides', 'Move up');
  expect(shown()).toEqual(['top', 'p2', 'p3', 'p1']);
  // Maps is already the first unpinned project. The one above is pinned, for which `projectMoves`
  // gives no move up, so the order stays.
  await choose('Maps', 'Move up');
  expect(shown(), 'pinned projects stay above').toEqual(['top', 'p2', 'p3', 'p1']);
});
