/*
 * Checks the project list through a whole sidebar with a fake service. The tests hold answers back
 * and release them in another order than they were asked for, as a slow network would. What counts
 * is that a late answer, good or bad, doesn't undo something newer, be it a later load, a pin or a
 * removal.
 */
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it } from 'vitest';
import { chat, startFakeSidebar } from '#testing/fakeSidebar.ts';

const pinned = ({ sync }: Awaited<ReturnType<typeof startFakeSidebar>>) =>
  sync.data
    .getState()
    .projects.filter((project) => project.pinned)
    .map(({ project_id }) => project_id);

it('shows a pin at once, whatever older lists say, and takes a refused one back', async () => {
  const sidebar = await startFakeSidebar();
  const { sync, answers, hold } = sidebar;
  answers['project.Pin'] = () => ({});
  answers['project.Unpin'] = () => Promise.reject(new Error('Down'));
  const releaseList = hold('project.ListProjects');
  const load = sync.reload();
  // The pin comes while the list is held, so the list's answer is older than the pin and must not
  // clear it.
  const pin = sync.pinProject('p2', true);
  await releaseList();
  await Promise.all([load, pin]);
  expect(pinned(sidebar)).toEqual(['p2']);
  // The failed call puts back what was shown before it, here the pin, and still rejects for the
  // caller.
  await expect(sync.pinProject('p2', false)).rejects.toThrow('Down');
  expect(pinned(sidebar)).toEqual(['p2']);
});

it('lets the last of several pins decide', async () => {
  const sidebar = await startFakeSidebar();
  const { sync, answers, hold } = sidebar;
  answers['project.Pin'] = () => ({ pinned: true });
  answers['project.Unpin'] = () => ({ pinned: false });
  const release = hold('project.Pin');
  const first = sync.pinProject('p1', true);
  await sync.pinProject('p1', false);
  // The first pin is answered last, with `pinned: true`. By then the unpin has replaced its entry
  // in `pins`, so the answer is ignored.
  await release();
  await first;
  expect(pinned(sidebar)).toEqual([]);
});

it('never shows a deleted project again, and keeps records that haven’t changed', async () => {
  const { sync, groups } = await startFakeSidebar({
    sessions: [chat('s1', 1), chat('s2', 2, { project_id: 'p2' })],
  });
  const [first] = sync.data.getState().projects;
  sync.removeProject('p2');
  expect(groups(), 'its chats go with it').toMatchObject({ 'cloud:p1': ['s1'], recent: [] });
  await sync.reloadProjects();
  await sync.reload();
  await settlePromises();
  expect(sync.data.getState().projects).toEqual([{ project_id: 'p1' }]);
  // Identity matters here, not just equality: a reload must reuse the record, or its row would
  // draw again.
  expect(sync.data.getState().projects[0]).toBe(first);
});

it('takes the newest list, and tells why there is none', async () => {
  const failing = ['project.ListProjects'];
  const { sync, service, answers, hold, mend } = await startFakeSidebar({ failing });
  expect(sync.data.getState()).toMatchObject({
    ...{ projects: [], hasProjects: false, projectsError: new Error('Down') },
  });
  mend();
  const release = hold('project.ListProjects');
  const old = sync.reloadProjects();
  await settlePromises();
  mend();
  service.projects = [{ project_id: 'p3' }];
  await sync.reloadProjects();
  // This answer was asked for before the one with p3, so it is dropped although it arrives last.
  await release();
  await old;

  const failure = Promise.withResolvers<never>();
  answers['project.ListProjects'] = () => failure.promise;
  const failingLoad = sync.reloadProjects();
  mend();
  await sync.reloadProjects();
  // A late failure is judged by age as well: it must not put an error over the list that a newer
  // load brought.
  failure.reject(new Error('Late'));
  await failingLoad;
  expect(sync.data.getState()).toMatchObject({
    ...{ projects: [{ project_id: 'p3' }], hasProjects: true, projectsError: undefined },
  });
});
