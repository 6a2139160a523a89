import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { describe, expect, it } from 'vitest';
import { at, chat, startFakeSidebar } from '#testing/fakeSidebar.ts';

const update = 'workspace.UpdateSidebarPrefs';

it('sends one change after the other, each on top of the answer before it', async () => {
  const { sync, stores, hold, calls, service, groups } = await startFakeSidebar({
    sessions: [chat('s1', 1), chat('s2', 2)],
  });
  const release = hold(update);
  const first = sync.setGroups({ s1: 'p2' });
  const second = sync.setGroups({ s1: 'p2', s2: 'none' });
  const third = sync.updatePrefs({ project_order: ['p2', 'p1'] });
  await settlePromises();
  expect(calls(update)).toHaveLength(1);
  expect(groups()).toMatchObject({ 'cloud:p2': ['s1'], recent: ['s2'] });
  expect(stores.sidebar.getState().groupOrder[1]).toBe('cloud:p2');

  await release();
  await Promise.all([first, second, third]);
  expect(service.prefs).toMatchObject({
    session_groups: { s1: 'p2', s2: 'none' },
    project_order: ['p2', 'p1'],
  });
});

it('takes back alone what the service refuses, and learns what it had missed', async () => {
  const { sync, service, answers } = await startFakeSidebar();
  service.prefs = { ...service.prefs, org: 'flat', updated_at: at(9) };
  const refused = sync.updatePrefs({ project_order: ['p2'] });
  const moved = sync.setGroups({ s1: 'p2' });
  await expect(refused).rejects.toThrow('Old');
  await moved;
  expect(sync.data.getState()).toMatchObject({ prefs: { org: 'flat' }, groups: { s1: 'p2' } });
  expect(sync.data.getState().prefs).not.toHaveProperty('project_order');

  answers[update] = () => Promise.reject(new Error('Down'));
  await expect(sync.setGroups({})).rejects.toThrow('Down');
  expect(sync.data.getState().groups).toEqual({ s1: 'p2' });
});

it('moves a chat beside what was moved elsewhere in the meantime, unheard', async () => {
  const { sync, service } = await startFakeSidebar();
  service.prefs = { ...service.prefs, session_groups: { s9: 'p2' }, updated_at: at(9) };
  await sync.setGroups({ s1: 'p2' });
  expect(service.prefs.session_groups).toEqual({ s1: 'p2', s9: 'p2' });
  expect(sync.data.getState().groups).toEqual(service.prefs.session_groups);
});

it('follows other devices, but no news that is older than what it knows', async () => {
  const { sync, tellPrefs } = await startFakeSidebar();
  const prefs = { workspace_id: 'w1', session_groups: { s1: 'p2' }, updated_at: at(5) };
  await tellPrefs(prefs);
  await tellPrefs({ ...prefs, session_groups: {}, updated_at: at(4) });
  // As the service has it before the first change.
  await tellPrefs({ workspace_id: 'w1' });
  await tellPrefs({ ...prefs, workspace_id: 'w2', session_groups: {}, updated_at: at(6) });
  expect(sync.data.getState()).toMatchObject({ prefs, groups: { s1: 'p2' } });
});

describe('groups that this computer has stored', () => {
  const groupsKey = 'sidebar.sessionGroups';
  const storedGroups = () => createFakeStorage({ prefs: { [groupsKey]: { s1: 'p2', bad: 5 } } });

  it('go to a service that has none, once', async () => {
    const storage = storedGroups();
    const { sync, service, mend } = await startFakeSidebar({ storage, failing: [update] });
    expect(sync.data.getState().groups).toEqual({ s1: 'p2' });
    mend();
    await sync.reload();
    expect(service.prefs.session_groups).toEqual({ s1: 'p2' });

    // Emptied on another device, they stay empty, also at the next start.
    const prefs = { workspace_id: 'w1', session_groups: {}, updated_at: at(9) };
    await storage.set('prefs', groupsKey, { s1: 'p2' });
    const later = await startFakeSidebar({ storage, prefs });
    expect([later.service.prefs, later.sync.data.getState().groups]).toEqual([prefs, {}]);
  });

  it('show while the service doesn’t tell, and never replace what it has', async () => {
    const world = {
      storage: storedGroups(),
      prefs: { workspace_id: 'w1', session_groups: { s9: 'p1' }, updated_at: at(9) },
      failing: ['workspace.GetSidebarPrefs'],
    };
    const { sync, service, mend } = await startFakeSidebar(world);
    expect(sync.data.getState().groups).toEqual({ s1: 'p2' });
    await expect(sync.setGroups({ s1: 'none' })).rejects.toThrow('Down');
    mend();
    await sync.setGroups({ s1: 'none' });
    expect(service.prefs.session_groups).toEqual({ s9: 'p1', s1: 'none' });
  });
});
