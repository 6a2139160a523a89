import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it } from 'vitest';
import { startFakeSidebar } from '#testing/fakeSidebar.ts';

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
  const pin = sync.pinProject('p2', true);
  await releaseList();
  await Promise.all([load, pin]);
  expect(pinned(sidebar)).toEqual(['p2']);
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
  await release();
  await first;
  expect(pinned(sidebar)).toEqual([]);
});

it('never shows a deleted project again, and keeps records that haven’t changed', async () => {
  const { sync } = await startFakeSidebar();
  const [first] = sync.data.getState().projects;
  sync.removeProject('p2');
  sync.setProjects([{ project_id: 'p1' }, { project_id: 'p2' }]);
  await sync.reload();
  await settlePromises();
  expect(sync.data.getState().projects).toEqual([{ project_id: 'p1' }]);
  expect(sync.data.getState().projects[0]).toBe(first);
});
