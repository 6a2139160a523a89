/*
 * Answers the sync requests from memory. Folders that the program underneath reports are merged
 * with samples, while pauses, removals and open conflicts live in collections that last as long as
 * one call of the script function. Requests look their folder up afresh, then shape it as a stored
 * record or as a live state. Beside them, an endless scene moves one shared live state on and
 * emits events, so requests and events tell the same story.
 */
import { HelperFailure, requireText } from '../../failure.ts';
import type { Methods, Params } from '../../protocol.ts';
import { CONFLICTS } from './conflicts.ts';
import type { Stage } from './stage.ts';

/** As the real program knows it. */
interface Folder {
  syncFolderId: string;
  projectId: string;
  localLabel?: string;
}

interface Live {
  state: string;
  reason?: string;
  /** Files that are on their way now. */
  direction?: 'push' | 'pull';
}

/**
 * Roles are matched by project id, not by folder id, so a real folder of the same project takes
 * the role over from its sample.
 */
const CONFLICTING = 'p_tea_shop';
const CHANGING = 'p_trail_notes';

/** Folders of the sample projects, beside those that the user has opened to agents for real. */
const SAMPLE_FOLDERS: readonly Folder[] = [
  { syncFolderId: 'sync_shop', projectId: CONFLICTING, localLabel: 'tea-shop' },
  { syncFolderId: 'sync_trails', projectId: CHANGING, localLabel: 'trail-notes' },
  { syncFolderId: 'sync_status', projectId: 'p_status_page', localLabel: 'status-page' },
];

/** What one folder goes through, in turn. */
const TOUR: readonly Live[] = [
  { state: 'synced', direction: 'push' },
  { state: 'syncing' },
  { state: 'synced', direction: 'pull' },
  { state: 'synced' },
  { state: 'offline', reason: 'mode_manual' },
  { state: 'offline' },
  { state: 'error', reason: 'project_too_large' },
  { state: 'error', reason: 'unknown' },
];
/**
 * Each state lasts eight pauses of a second, so the eight states of the tour take about 64 seconds
 * before it starts again.
 */
const STEP_MS = 8_000;
/** The interface takes a transfer for over after two seconds of silence. */
const ACTIVITY_MS = 1_000;

/**
 * Folders that seem to be kept in step with the cloud. It reads and writes no file. The tea shop has
 * conflicts, and the trail notes go through all that a folder can be.
 */
export function scriptFolderSync({ emit, ask, changeProject, play }: Stage): Methods {
  const paused = new Set<string>();
  const removed = new Set<string>();
  // Starts full for each signed-in user. Resolving a conflict deletes it here, and the size is the
  // count that `recordOf` shows.
  const open = new Map(CONFLICTS.map((conflict) => [conflict.id, conflict]));
  const startedAt = new Date().toISOString();
  let live = TOUR[0]!;

  // A real folder hides the sample of the same project, so no project is listed twice because of a
  // sample. Removals are filtered last and apply to real folders as well. The list is asked for
  // anew each time, as real folders can change between calls.
  async function folders(): Promise<Folder[]> {
    const { folders: real } = (await ask('sync.status')) as { folders: Folder[] };
    const isReal = ({ projectId }: Folder) => real.some((folder) => folder.projectId === projectId);
    return [...real, ...SAMPLE_FOLDERS.filter((folder) => !isReal(folder))].filter(
      ({ syncFolderId }) => !removed.has(syncFolderId),
    );
  }

  // A removed folder counts as unknown here, so pausing it or removing it a second time fails with
  // `NOT_FOUND`.
  async function folderOf(params: Params): Promise<Folder> {
    const id = requireText(params, 'sync_folder_id');
    const folder = (await folders()).find(({ syncFolderId }) => syncFolderId === id);
    if (!folder) throw new HelperFailure('NOT_FOUND', '没有这个同步文件夹');
    return folder;
  }

  // Open conflicts pause a folder by themselves, with the reason `conflict`. A pause by the user
  // comes first: with five conflicts open and the user's pause set, the status is `paused` without
  // a reason. Lifting that pause brings the reason back until the last conflict is resolved.
  function recordOf(folder: Folder) {
    const openConflicts = folder.projectId === CONFLICTING ? open.size : 0;
    const isPaused = paused.has(folder.syncFolderId);
    return {
      ...folder,
      displayName: folder.localLabel,
      status: isPaused || openConflicts > 0 ? 'paused' : 'active',
      ...(openConflicts > 0 && !isPaused && { pauseReason: 'conflict' }),
      openConflicts,
    };
  }

  function liveOf({ syncFolderId, projectId }: Folder) {
    const { state, reason = null } = projectId === CHANGING ? live : { state: 'synced' };
    const since = projectId === CHANGING ? new Date().toISOString() : startedAt;
    return { sync_folder_id: syncFolderId, project_id: projectId, state, since, reason };
  }

  // The states go out as events, all of them before the request that asked for them is answered.
  // That answer itself carries nothing.
  async function tellStates(): Promise<void> {
    for (const folder of await folders()) emit('sync.event', { kind: 'state', ...liveOf(folder) });
  }

  play(async (pause) => {
    // The loop has no exit of its own. It ends when `pause` rejects after sign-out, so every round
    // has to await it.
    for (let step = 0; ; step = (step + 1) % TOUR.length) {
      live = TOUR[step]!;
      // Looked up again at each step, since the folder may have been removed or replaced
      // meanwhile. Without one, the tour still goes on silently, and a folder that returns joins
      // at the current state.
      const changing = (await folders()).find(({ projectId }) => projectId === CHANGING);
      if (changing) emit('sync.event', { kind: 'state', ...liveOf(changing) });
      for (let ms = 0; ms < STEP_MS; ms += ACTIVITY_MS) {
        if (changing && live.direction) {
          const transfer = { direction: live.direction, files: 2, bytes: 8_192 };
          emit('sync.event', {
            ...{ kind: 'activity', sync_folder_id: changing.syncFolderId, ...transfer },
          });
        }
        await pause(ACTIVITY_MS);
      }
    }
  });

  function conflictRecord({ id, path }: (typeof CONFLICTS)[number], status: string) {
    const { syncFolderId } = SAMPLE_FOLDERS[0]!;
    // The copy's name gets its mark before the extension: `src/cart.js` becomes `src/cart
    // (cloud).js`. A path without an extension would stay as it is.
    return {
      ...{ conflict_id: id, sync_folder_id: syncFolderId, project_id: CONFLICTING, path, status },
      copy_path: path.replace(/(\.\w+)$/, ' (cloud)$1'),
      ...{ copy_side: 'cloud', is_binary: path.endsWith('.jpg'), created_at: startedAt },
    };
  }

  function conflictOf(params: Params) {
    const conflict = open.get(requireText(params, 'conflict_id'));
    if (!conflict) throw new HelperFailure('CONFLICT_NOT_FOUND', '这个冲突已经处理过了');
    return conflict;
  }

  const elsewhere = () => new HelperFailure('CONFLICT_ON_OTHER_DEVICE', '冲突在另一台电脑上');

  return {
    'sync.status': async () => ({
      ...((await ask('sync.status')) as object),
      folders: (await folders()).map(recordOf),
    }),
    'sync.live_status': async () => ({ folders: (await folders()).map(liveOf) }),
    'sync.live_refresh': tellStates,

    /** The folder is open to agents from then on; that the files go to the cloud is played. */
    async 'sync.authorize_folder'(params) {
      // The later `origin` overrides the caller's, so the real program only ever sees `local_run`.
      // The caller's own value is still read from `params` below.
      const answer = await ask('sync.authorize_folder', { ...params, origin: 'local_run' });
      const { folder } = answer as { folder: Folder };
      // Undoes an earlier removal. Without this, a folder opened again would stay filtered out of
      // every list.
      removed.delete(folder.syncFolderId);
      if (params?.origin === 'attach_cloud') {
        await changeProject(folder.projectId, { cloud_attach: 'attaching' });
        // Not awaited: the request is answered while the project is still `attaching`, and the
        // change to `attached` follows six seconds later, before the event that tells of the
        // folder's state.
        play(async (pause) => {
          await pause(6_000);
          await changeProject(folder.projectId, { cloud_attach: 'attached' });
          emit('sync.event', { kind: 'state', ...liveOf(folder) });
        });
      }
      return { folder: recordOf(folder) };
    },

    async 'sync.pause'(params) {
      const folder = await folderOf(params);
      // Only a literal `true` pauses. A missing or different value resumes the folder.
      if (params?.paused === true) paused.add(folder.syncFolderId);
      else paused.delete(folder.syncFolderId);
      return { folder: recordOf(folder) };
    },

    async 'sync.unauthorize'(params) {
      removed.add((await folderOf(params)).syncFolderId);
      return {};
    },

    async 'sync.list_conflicts'(params) {
      const { projectId } = await folderOf(params);
      const conflicts = projectId === CONFLICTING ? [...open.values()] : [];
      return { conflicts: conflicts.map((conflict) => conflictRecord(conflict, 'open')) };
    },

    'sync.conflict_diff'(params) {
      const conflict = conflictOf(params);
      // This check also narrows the type: entries that are elsewhere have no `local` or `cloud` to
      // read.
      if ('isElsewhere' in conflict) throw elsewhere();
      const { local, cloud } = conflict;
      return { ...conflictRecord(conflict, 'open'), local, cloud, cloud_unavailable: false };
    },

    'sync.resolve_conflict'(params) {
      const conflict = conflictOf(params);
      // A conflict that is elsewhere can be resolved only with `keep_both`. The check stands
      // before the deletion, so a refused choice leaves the conflict open and counted.
      if ('isElsewhere' in conflict && params?.choice !== 'keep_both') throw elsewhere();
      open.delete(conflict.id);
      return { conflict: conflictRecord(conflict, 'resolved') };
    },
  };
}
