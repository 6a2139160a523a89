import { isRecord } from '@qd/core/json.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { SyncFolder, SyncPort } from '@qd/core/platform/sync.ts';
import { toConflictDiff, toSyncConflict, toSyncEvent, toSyncLive } from './syncRecords.ts';

export function createSyncPort(helper: HelperPort, bridge: DesktopBridge): SyncPort {
  function refresh(): void {
    // The next live event or refresh brings what this one didn't.
    helper.request('sync.live_refresh').catch(() => undefined);
  }

  return {
    async folders() {
      const [status, live] = await Promise.all([
        helper.request('sync.status'),
        // Without it the folders only don’t say what moves just now.
        helper.request('sync.live_status').catch(() => undefined),
      ]);
      const liveById = new Map(foldersIn(live).map((entry) => [entry.sync_folder_id, entry]));
      return foldersIn(status).map((folder) => {
        const entry = liveById.get(folder.syncFolderId);
        return { ...folder, ...(entry && { live: toSyncLive(entry) }) } as SyncFolder;
      });
    },
    async authorizeFolder({ projectId, origin }) {
      const request = { projectId, ...(origin && { origin }) };
      const folder = await bridge.invoke('sync:authorizeFolder', request);
      if (folder) refresh();
      return folder;
    },
    async pause(syncFolderId, paused) {
      const answer = await helper.request('sync.pause', { sync_folder_id: syncFolderId, paused });
      if (isRecord(answer) && isRecord(answer.folder)) return answer.folder;
      throw new Error('HELPER_ERROR: 同步文件夹结果不完整');
    },
    async unauthorize(syncFolderId) {
      await helper.request('sync.unauthorize', { sync_folder_id: syncFolderId });
      refresh();
    },
    async conflicts(syncFolderId) {
      const answer = await helper.request('sync.list_conflicts', {
        sync_folder_id: syncFolderId,
        status: 'open',
      });
      return listIn(answer, 'conflicts').flatMap((record) => toSyncConflict(record) ?? []);
    },
    async conflictDiff(conflictId) {
      const answer = await helper.request('sync.conflict_diff', { conflict_id: conflictId });
      if (isRecord(answer)) return toConflictDiff(answer);
      throw new Error('HELPER_ERROR: 冲突差异结果不完整');
    },
    async resolveConflict(conflictId, choice) {
      const answer = await helper.request('sync.resolve_conflict', {
        conflict_id: conflictId,
        choice,
      });
      const conflict = isRecord(answer) && toSyncConflict(answer.conflict);
      if (conflict) return conflict;
      throw new Error('HELPER_ERROR: 处理冲突的结果不完整');
    },
    refresh,
    onEvent: (listener) =>
      helper.onEvent(({ type, data }) => {
        const event = type === 'sync.event' ? toSyncEvent(data) : undefined;
        if (event) listener(event);
      }),
  };
}

/** The folder records of an answer; none for a malformed one. */
function foldersIn(answer: unknown): Record<string, unknown>[] {
  return listIn(answer, 'folders').filter(isRecord);
}

function listIn(answer: unknown, name: string): unknown[] {
  const list = isRecord(answer) ? answer[name] : undefined;
  return Array.isArray(list) ? list : [];
}
