/*
 * Tests the head of a project in a real browser: its hover card, menu, new task button and the
 * slot beside its name. `open` starts a whole sidebar with one project, one chat and canned
 * answers, `restOnHead` brings up the card, and `lines` reads it as a list of texts. Where the
 * requests matter, `bodiesOf` gives those sent under a method's name.
 */
import type { Project } from '@qd/contracts/project.ts';
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { chat } from '#testing/fakeSidebar.ts';
import { openSidebar } from '#testing/openSidebar.tsx';

// The assertions compare English texts, and the hover card refuses to show unless the layout is
// wide.
beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(1200, 800);
});

const harbor: Project = { project_id: 'p1', name: 'Harbor' };
/**
 * The space in the name is there to show that the link to the repository gets encoded.
 */
const sources = [{ kind: 'github', repo_full_name: 'tide/har bor' }];

/**
 * `project` changes what the list knows, `details` what the later request answers. `details` is a
 * function, so a test can let one call fail and the next succeed. The one device belongs to a
 * machine that is offline.
 */
function open(project: Partial<Project> = {}, details: () => unknown = () => ({ sources })) {
  return openSidebar({
    projects: [{ ...harbor, ...project }],
    sessions: [chat('s1', 1)],
    answers: {
      'project.GetProject': async () => details(),
      'sync.ListDevices': () => ({ devices: [{ device_id: 'mac', name: 'Studio Mac' }] }),
      'machine.ListMachines': () => ({
        machines: [{ machine_id: 'm1', device_id: 'mac', kind: 'desktop', status: 'offline' }],
      }),
    },
  });
}

/**
 * `findByRole` waits, which is needed because the card shows half a second after the pointer has
 * moved onto the row.
 */
async function restOnHead(): Promise<HTMLElement> {
  const head = screen.getByRole('link', { name: 'Harbor' });
  await userEvent.hover(head);
  return screen.findByRole('group', { name: 'Harbor' });
}
const lines = (card: HTMLElement) =>
  [...card.querySelectorAll('.sb-card-l')].map((line) => line.textContent);

it('tells about a project that lives on another computer, and asks for that only then', async () => {
  const local = { run_location: 'local', local_device_id: 'mac', local_display_name: 'tide' };
  const { bodiesOf } = await open(local, () => ({ ...local, sources }));
  // No device and no machine is asked for until the pointer comes near.
  expect([bodiesOf('sync.ListDevices'), bodiesOf('machine.ListMachines')]).toEqual([[], []]);
  const card = await restOnHead();
  await vi.waitFor(() =>
    expect(lines(card)).toEqual([
      ...['Harbor', '1 task', 'Local · tide', 'tide/har bor'],
      'New tasks: Runs on “Studio Mac” · Device offline',
    ]),
  );
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('group', { name: 'Harbor' })).toBeNull();
});

it('begins no task where nobody knows the computer', async () => {
  const { path } = await open({ run_location: 'local' });
  const newTask = screen.getByRole('button', { name: 'New task in Harbor' });
  // The button stays in place with the reason as its tip, and the click below must leave the path
  // alone.
  expect(newTask.dataset.tip).toMatch(/^No device is recorded/);
  fireEvent.click(newTask);
  expect(path()).toBe('/');
});

it('asks again for sources that couldn’t be loaded', async () => {
  const details = vi.fn(() => ({ sources }));
  // Fails the first request only; the second one gets the sources.
  details.mockRejectedValueOnce(new Error('Down'));
  await open({}, details);
  const card = await restOnHead();
  await vi.waitFor(() => expect(lines(card)[2]).toMatch(/^Couldn’t load project sources: Down/));
  await userEvent.keyboard('{Escape}');
  // Leaving the row and coming back starts a new wait, and showing the card again is what loads
  // again.
  await userEvent.unhover(screen.getByRole('link', { name: 'Harbor' }));
  expect(lines(await restOnHead())).toContain('tide/har bor');
});

it('opens its menu by keyboard, with the way to the repository', async () => {
  const { app, toast, bodiesOf } = await open();
  app.platform.openExternal = vi.fn();
  const actions = screen.getByRole('button', { name: 'Actions for Harbor' });
  actions.focus();
  await userEvent.keyboard('{ArrowDown}');
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Open on GitHub' }));
  // 'har bor' has become 'har%20bor'.
  expect(app.platform.openExternal).toHaveBeenCalledWith('https://github.com/tide/har%20bor');
  // The focus must be back on the button, or the keys pressed next would go nowhere.
  expect(document.activeElement).toBe(actions);

  // The arrow opens the menu and Enter takes its first item, which pins the project.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // Lets the pending promises settle before the request and the toast are looked at.
  await act(async () => {});
  expect(bodiesOf('project.Pin')).toEqual([{ project_id: 'p1' }]);
  expect(toast.mock.lastCall).toEqual(['Project pinned']);
});

it('archives all chats of the project, with a way back', async () => {
  const { app, toast } = await open();
  fireEvent.click(screen.getByRole('button', { name: 'Actions for Harbor' }));
  fireEvent.click(screen.getByRole('menuitem', { name: /^Archive chats/ }));
  await vi.waitFor(() => expect(toast.mock.lastCall?.[0]).toBe('Archived “Session”'));
  expect(app.stores.sidebar.getState().groups['cloud:p1']).toEqual([]);
});

it('archives also the chats of a project that are too old for the lists', async () => {
  // 41 chats, of which the general list returns the first 20.
  const sessions = Array.from({ length: 41 }, (_, index) => chat(`s${index}`, 50 - index));
  const { bodiesOf } = await openSidebar({
    answers: {
      'session.ListRecentSessions': ({ project_id, page: wanted = {} }) => {
        // Asked for the project, the answer comes in two pages: 30 chats with a cursor, then the
        // remaining 11. The menu must count 41 and archive as many.
        if (!project_id) return { sessions: sessions.slice(0, 20) };
        const { cursor } = wanted as { cursor?: string };
        return cursor
          ? { sessions: sessions.slice(30) }
          : { sessions: sessions.slice(0, 30), page: { next_cursor: 'next' } };
      },
    },
  });
  fireEvent.click(screen.getByRole('button', { name: 'Actions for Harbor' }));
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Archive chats 41' }));
  await vi.waitFor(() => expect(bodiesOf('session.Archive')).toHaveLength(41));
});

it('keeps a mark beside the name where it is under the pointer', async () => {
  const { app } = await open();
  act(() => {
    app.registries.slots.register({
      id: 'mark',
      slot: 'sidebar.projectSync',
      render: () => <span role="img" aria-label="Behind" style={{ width: 16, height: 16 }} />,
    });
  });
  const mark = await screen.findByRole('img', { name: 'Behind' });
  // The place is measured before hovering and again once the actions are fully visible, so a mark
  // that gets pushed aside by them fails the test.
  const before = mark.getBoundingClientRect().left;
  await userEvent.hover(mark);
  const actions = screen.getByRole('button', { name: 'Actions for Harbor' });
  await expect.poll(() => getComputedStyle(actions.parentElement!).opacity).toBe('1');
  expect(mark.getBoundingClientRect().left).toBe(before);
});
