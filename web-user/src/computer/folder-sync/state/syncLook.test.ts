import type { SyncDirection, SyncFolder, SyncLive } from '@qd/core/platform/sync.ts';
import { expect, it } from 'vitest';
import { syncLook } from './syncLook.ts';

const NOW = Date.parse('2026-05-01T12:00:00Z');
const before = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();
const live = (fields: Partial<SyncLive>): Partial<SyncFolder> => ({
  live: { ...{ state: 'offline', since: '', reason: null, lastSyncedAt: null }, ...fields },
});
const conflicts = { openConflicts: 1, status: 'paused', pauseReason: 'conflict' };

it.each<[Partial<SyncFolder>, SyncDirection | undefined, string]>([
  [conflicts, 'push', 'off need: 1 file in conflict · sync paused'],
  [{ openConflicts: 3 }, undefined, 'off need: 3 files in conflict'],
  [{ status: 'paused' }, 'push', 'off: Sync paused · changes stay on this computer'],
  [live({ state: 'error' }), 'pull', 'down hot: Downloading update'],
  [
    live({ state: 'error', reason: 'toString' }),
    undefined,
    'off need: Sync failed · changes stay on this computer',
  ],
  [
    { status: 'error', ...live({ reason: 'backlog' }) },
    undefined,
    'off need: Sync backed up · retrying soon',
  ],
  [live({ state: 'connecting' }), undefined, 'up hot: Syncing'],
  [live({ state: 'synced', lastSyncedAt: before(59.6) }), undefined, 'ok: Synced · 1 min ago'],
  [live({ state: 'synced', lastSyncedAt: 'never' }), undefined, 'ok: Synced'],
  [live({ reason: 'mode_manual' }), undefined, 'ok: Sync manually'],
  [
    { lastSyncedAt: before(7_300), ...live({ reason: 'new' }) },
    undefined,
    'ok: Last synced · 2 hr ago',
  ],
  [{}, undefined, 'ok: Linked to this computer'],
])('shows %o with %s as “%s”', (fields, direction, expected) => {
  const folder = { syncFolderId: 'f1', projectId: 'p1', ...fields };
  const { look, hot, need, text } = syncLook(folder, direction, NOW);
  expect(`${look}${hot ? ' hot' : ''}${need ? ' need' : ''}: ${text.en}`).toBe(expected);
});
