import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { createHelperPort } from './helperPort.ts';
import { createSyncPort } from './syncPort.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

function startSync(answers: Record<string, unknown> = {}) {
  const sent: string[] = [];
  const bridge = createFakeBridge({
    'helper:request'({ method }) {
      sent.push(method);
      if (method in answers) return answers[method];
      throw new Error('HELPER_UNAVAILABLE: helper 没有在运行');
    },
    'sync:authorizeFolder': ({ origin }) => (origin === 'settings' ? null : { id: 'f1' }),
  });
  return { sync: createSyncPort(createHelperPort(bridge), bridge), bridge, sent };
}

it('joins the folders with their live state, as far as it is known', async () => {
  const folders = [
    { syncFolderId: 'f1', projectId: 'p1', openConflicts: 2 },
    { syncFolderId: 'f2', projectId: 'p2' },
  ];
  const live = { folders: [{ sync_folder_id: 'f1', state: 'flying', last_synced_at: 'now' }] };
  expect(
    await startSync({ 'sync.status': { folders }, 'sync.live_status': live }).sync.folders(),
  ).toEqual([
    { ...folders[0], live: { state: 'offline', since: '', reason: null, lastSyncedAt: 'now' } },
    folders[1],
  ]);
  expect(await startSync({ 'sync.status': { folders } }).sync.folders()).toEqual(folders);
});

it('looks for fresh states after a folder was given or taken away, not after a refusal', async () => {
  const { sync, sent } = startSync({ 'sync.unauthorize': null });
  expect(await sync.authorizeFolder({ projectId: 'p1', origin: 'settings' })).toBeNull();
  expect(sent).toEqual([]);

  await sync.authorizeFolder({ projectId: 'p1' });
  await sync.unauthorize('f1');
  await settlePromises();
  expect(sent).toEqual(['sync.live_refresh', 'sync.unauthorize', 'sync.live_refresh']);
});

it('reads conflicts and their sides with a default for whatever is missing', async () => {
  const { sync } = startSync({
    'sync.list_conflicts': {
      conflicts: [{ conflict_id: '' }, { conflict_id: 'c1', copy_side: 'local', status: 'new' }],
    },
    'sync.conflict_diff': { conflict_id: 'c1', cloud: { exists: true, size: '9', text: 'x' } },
  });
  const nothing = { exists: false, isBinary: false, size: 0, truncated: false, text: null };

  expect(await sync.conflicts('f1')).toEqual([
    {
      conflictId: 'c1',
      syncFolderId: '',
      projectId: '',
      path: '',
      copyPath: '',
      copySide: 'local',
      isBinary: false,
      status: 'open',
      createdAt: '',
    },
  ]);
  expect(await sync.conflictDiff('c1')).toEqual({
    conflictId: 'c1',
    path: '',
    copyPath: '',
    isBinary: false,
    local: nothing,
    cloud: { ...nothing, exists: true, text: 'x' },
    cloudUnavailable: false,
  });
});

it('takes no incomplete answer for a success', async () => {
  const { sync } = startSync({
    'sync.pause': {},
    'sync.conflict_diff': null,
    'sync.resolve_conflict': { conflict: { conflict_id: '' } },
  });
  await expect(sync.pause('f1', true)).rejects.toThrow('HELPER_ERROR: 同步文件夹结果不完整');
  await expect(sync.conflictDiff('c1')).rejects.toThrow('HELPER_ERROR: 冲突差异结果不完整');
  await expect(sync.resolveConflict('c1', 'keep_both')).rejects.toThrow(
    'HELPER_ERROR: 处理冲突的结果不完整',
  );
});

it('translates the program’s events, and drops those it doesn’t know', () => {
  const { sync, bridge } = startSync();
  const listener = vi.fn();
  sync.onEvent(listener);
  const events = [
    { kind: 'state', sync_folder_id: 'f1', project_id: 'p1', state: 'synced', since: 't' },
    { kind: 'activity', sync_folder_id: 'f1', direction: 'pull', files: 2, bytes: Number.NaN },
    { kind: 'conflict', session_id: 's1', path: 'a' },
    { kind: 'progress', session_id: 's1', direction: 'up', files_done: 1, files_total: 3 },
    { kind: 'done', session_id: 's1', conflicts: 1 },
    { kind: 'failed', session_id: 's1', code: '' },
    { kind: 'later' },
    'text',
  ];
  bridge.emit('helper:events', [
    ...events.map((data) => ({ type: 'sync.event', data })),
    { type: 'other', data: events[0] },
  ]);

  expect(listener.mock.calls.map(([event]) => event)).toEqual([
    {
      kind: 'state',
      syncFolderId: 'f1',
      projectId: 'p1',
      state: 'synced',
      since: 't',
      reason: null,
    },
    { kind: 'activity', syncFolderId: 'f1', direction: 'pull', files: 2, bytes: 0 },
    { kind: 'conflict', syncFolderId: null, sessionId: 's1', path: 'a' },
    { kind: 'progress', sessionId: 's1', direction: 'push', filesDone: 1, filesTotal: 3 },
    { kind: 'done', sessionId: 's1', direction: 'push', conflicts: 1 },
    { kind: 'failed', sessionId: 's1', direction: 'push', code: 'SYNC_FAILED', reason: null },
  ]);
});
