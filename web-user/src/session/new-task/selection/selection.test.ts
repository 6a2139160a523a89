import type { Machine } from '@qd/contracts/machine.ts';
import type { Project } from '@qd/contracts/project.ts';
import { describe, expect, it } from 'vitest';
import { isOnThisComputer, type SelectionContext } from './context.ts';
import { hostBlock, hostOptions } from './hosts.ts';
import { folderOptions, projectBlock } from './projects.ts';
import {
  applySelectionChange,
  reconcileSelection,
  resolveStartSelection,
  sendCheck,
} from './selection.ts';

const device = (name: string, fields: Partial<Machine> = {}): Machine => ({
  machine_id: `m-${name}`,
  device_id: `d-${name}`,
  kind: 'desktop',
  name,
  status: 'online',
  capabilities: ['exec'],
  ...fields,
});
const local = (name: string, deviceName?: string): Project => ({
  project_id: name,
  run_location: 'local',
  ...(deviceName && { local_device_id: `d-${deviceName}` }),
});

const MACHINES: Machine[] = [
  { machine_id: 'm-vm', kind: 'cloud_vm', name: 'VM', status: 'online', capabilities: ['exec'] },
  device('here', { machine_id: 'm-here-before', status: 'revoked' }),
  device('here'),
  device('other'),
  device('asleep', { status: 'offline' }),
  device('closed', { exec_enabled: false }),
  device('gone', { status: 'revoked' }),
  device('phone', { kind: 'mobile', capabilities: [] }),
];
const PROJECTS: Project[] = [
  { project_id: 'cloud' },
  { project_id: 'linked', local_device_id: 'd-other', cloud_attach: 'attached' },
  local('mine', 'here'),
  local('theirs', 'other'),
  local('sleeping', 'asleep'),
  local('lost', 'gone'),
  local('homeless'),
];
const AT_DESK: SelectionContext = {
  here: { local: true, deviceId: 'd-here' },
  features: ['local_exec'],
  machines: MACHINES,
  projects: PROJECTS,
  harness: 'claude_code',
};
const IN_BROWSER: SelectionContext = { ...AT_DESK, here: { local: false } };

describe('hostBlock', () => {
  const copies = (...ids: string[]) => ({ projectId: 'cloud', machineIds: new Set(ids) });
  it.each<[string, string | null, Partial<SelectionContext>, string | null]>([
    ['cloud', 'cloud', {}, null],
    ['m-vm', 'mine', {}, 'project_local_only'],
    ['local', null, IN_BROWSER, 'no_local'],
    ['local', 'mine', {}, null],
    ['local', 'theirs', {}, 'not_on_device'],
    ['local', 'cloud', { replicas: copies('m-other') }, 'not_on_device'],
    ['local', 'cloud', { replicas: copies('m-here') }, null],
    ['m-other', null, { features: [] }, 'feature_off'],
    ['m-other', null, { machines: undefined }, null],
    ['m-unknown', null, {}, 'removed'],
    ['m-gone', null, {}, 'removed'],
    ['m-phone', null, {}, 'removed'],
    ['m-asleep', null, {}, 'offline'],
    ['m-closed', null, {}, 'exec_disabled'],
    ['m-other', 'mine', {}, 'not_on_device'],
    ['m-other', 'cloud', { replicas: copies('m-here') }, 'not_on_device'],
    ['m-other', 'cloud', { replicas: copies('m-other') }, null],
    ['m-other', null, { harness: 'opencode' }, 'harness_unsupported'],
    ['m-other', null, { harness: 'codex', localExec: false }, 'harness_unsupported'],
    ['m-other', null, { harness: 'codex' }, null],
  ])('%s for the project %s, given %o: %s', (host, projectId, given, block) => {
    const context = { ...AT_DESK, ...given };
    expect(hostBlock(context, host, projectId)).toEqual({ block, offline: block === 'offline' });
  });
});

it('offers the cloud, this computer and the other devices, and says why one can’t be taken', () => {
  expect(hostOptions(AT_DESK).map(({ host, disabled }) => [host, disabled])).toEqual([
    ['cloud', false],
    ['local', false],
    ['m-other', false],
    ['m-asleep', true],
    ['m-closed', true],
  ]);
  const own = hostOptions(AT_DESK, 'sleeping').find(({ host }) => host === 'm-asleep');
  expect(own).toMatchObject({ disabled: false, reason: 'offline', offline: true });
});

it('offers each project that has a home, and says what is wrong with it', () => {
  const shown = (context: SelectionContext) =>
    folderOptions(context).map(({ projectId, reason, offline }) => [projectId, reason, offline]);
  expect(shown(AT_DESK)).toEqual([
    [null, null, false],
    ['cloud', null, false],
    ['linked', null, false],
    ['mine', null, false],
    ['theirs', null, false],
    ['sleeping', null, true],
    ['lost', 'device_removed', false],
  ]);
  expect(projectBlock({ ...IN_BROWSER, features: [] }, 'mine').block).toBe('feature_off');
  // Somebody in a browser has no computer, and neither has a project of the cloud.
  expect(isOnThisComputer(AT_DESK, 'mine')).toBe(true);
  expect(isOnThisComputer(AT_DESK, 'theirs')).toBe(false);
  expect(isOnThisComputer(IN_BROWSER, 'cloud')).toBe(false);
  // Before the machines are known, none counts as removed.
  expect(projectBlock({ ...AT_DESK, machines: undefined }, 'lost').block).toBeNull();
});

describe('resolveStartSelection', () => {
  it.each([
    { why: 'nothing remembered', prefs: {}, is: [null, 'cloud'] },
    {
      why: 'the last project and place',
      prefs: { projectId: 'cloud', host: 'm-other' },
      is: ['cloud', 'm-other'],
    },
    {
      why: 'a removed device gives way to the project’s own place',
      prefs: { projectId: 'cloud', host: 'm-gone' },
      is: ['cloud', 'cloud'],
    },
    {
      why: 'a project that has gone is dropped, its place stays',
      prefs: { projectId: 'deleted', host: 'm-other' },
      is: [null, 'm-other'],
    },
    {
      why: 'a project whose device is offline is dropped with its place',
      prefs: { projectId: 'sleeping', host: 'm-other' },
      is: [null, 'cloud'],
    },
    {
      why: 'the address wins',
      prefs: { projectId: 'cloud', host: 'm-other' },
      entry: 'mine',
      is: ['mine', 'local'],
    },
    {
      why: 'a linked project begins on its device',
      prefs: {},
      entry: 'linked',
      is: ['linked', 'm-other'],
    },
    {
      why: 'the address names nothing that exists',
      prefs: { host: 'local' },
      entry: 'deleted',
      is: [null, 'local'],
    },
    {
      why: 'the address asks for no project',
      prefs: { projectId: 'cloud', host: 'm-other' },
      entry: null,
      is: [null, 'm-other'],
    },
  ])('$why', ({ prefs, entry, is: [projectId, host] }) => {
    expect(resolveStartSelection({ context: AT_DESK, prefs, entry })).toEqual({ projectId, host });
  });
});

it('keeps a selection that works, and drops what doesn’t unless the address asked for it', () => {
  const working = { projectId: 'sleeping', host: 'm-asleep' };
  expect(reconcileSelection(AT_DESK, working, { entry: false })).toBe(working);
  expect(sendCheck(AT_DESK, working)).toEqual({ ok: false, reason: 'device_offline' });
  expect(sendCheck(AT_DESK, { projectId: null, host: 'm-closed' })).toEqual({
    ok: false,
    reason: 'host_unavailable',
    host: 'exec_disabled',
  });

  const lost = { projectId: 'lost', host: 'm-gone' };
  expect(reconcileSelection(AT_DESK, lost, { entry: false })).toEqual({
    projectId: null,
    host: 'cloud',
  });
  const shown = reconcileSelection(AT_DESK, lost, { entry: true });
  expect(shown.projectId).toBe('lost');
  expect(sendCheck(AT_DESK, shown)).toEqual({
    ok: false,
    reason: 'folder_unavailable',
    folder: 'device_removed',
  });
});

describe('applySelectionChange', () => {
  const start = { projectId: null, host: 'cloud' };
  const rememberedHost = 'm-other';

  it.each([
    {
      why: 'a new project takes the remembered place until one is picked',
      change: { projectId: 'cloud' },
      sel: { projectId: 'cloud', host: 'm-other' },
      writes: { projectId: 'cloud' },
    },
    {
      why: 'a picked place stays with a project that can run there',
      hostPicked: true,
      change: { projectId: 'cloud' },
      sel: { projectId: 'cloud', host: 'cloud' },
      writes: { projectId: 'cloud' },
    },
    {
      why: 'a picked place gives way to a project that lives elsewhere',
      hostPicked: true,
      change: { projectId: 'mine' },
      sel: { projectId: 'mine', host: 'local' },
      writes: { projectId: 'mine', host: 'local' },
    },
    {
      why: 'this computer’s machine is this computer',
      change: { host: 'm-here' },
      sel: { projectId: null, host: 'local' },
      writes: { host: 'local' },
    },
    { why: 'a blocked place changes nothing', change: { host: 'm-asleep' }, sel: start },
    { why: 'a blocked project changes nothing', change: { projectId: 'lost' }, sel: start },
  ])('$why', ({ change, hostPicked = false, sel, writes }) => {
    const options = { hostPicked, rememberedHost };
    expect(applySelectionChange(AT_DESK, start, change, options)).toEqual({
      sel,
      ...(writes && { writes }),
    });
  });
});
