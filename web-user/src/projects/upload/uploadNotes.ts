import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { pageLocalStorage, writeLocalStorage } from '#app/platform/storage/localStorage.ts';
import type { AppServices } from '#app/appServices.ts';

// A page that is killed while it sends a folder leaves an empty project, which nobody can complete:
// the files went with the page. So each project on its way is noted on this device, and locked for as
// long as its page lives. A note without a lock tells of such a project.

const prefixOf = (userId: string) => `qd.upload:${userId}:`;

/** The project waits for its files from this page. Returns the end of that. */
export function noteUpload(userId: string, projectId: string): () => void {
  const key = prefixOf(userId) + projectId;
  const upload = Promise.withResolvers<void>();
  // Pages that can't lock would take each other's uploads for left ones.
  const { locks } = navigator as { locks?: LockManager };
  void locks?.request(key, async () => {
    writeLocalStorage(pageLocalStorage(), key, '');
    await upload.promise;
    removeNote(key);
  });
  return upload.resolve;
}

/** Removes the projects that killed pages have left empty. Gives their names. */
export async function removeLeftUploads(
  { call }: AppServices['api'],
  userId: string,
): Promise<string[]> {
  const keys = Object.keys(pageLocalStorage() ?? {});
  const removed = keys
    .filter((key) => key.startsWith(prefixOf(userId)))
    .map((key) =>
      navigator.locks.request(key, { ifAvailable: true }, async (lock) => {
        if (!lock) return undefined;
        const name = await removeIfEmpty(call, key.slice(prefixOf(userId).length));
        removeNote(key);
        return name;
      }),
    );
  return (await Promise.all(removed)).filter((name) => name !== undefined);
}

/** Undefined when somebody has made use of it, or has removed it already. */
async function removeIfEmpty(
  call: AppServices['api']['call'],
  project_id: string,
): Promise<string | undefined> {
  try {
    const [{ name = '', sources = [] }, { sessions = [] }] = await Promise.all([
      call<Project>('project.GetProject', { project_id }),
      call<{ sessions?: Session[] }>('session.ListRecentSessions', {
        project_id,
        include_archived: true,
      }),
    ]);
    if (sources.length > 0 || sessions.length > 0) return undefined;
    await call('project.DeleteProject', { project_id });
    return name;
  } catch (error) {
    if (isApiErrorCode(error, 'NOT_FOUND')) return undefined;
    throw error;
  }
}

function removeNote(key: string): void {
  try {
    pageLocalStorage()?.removeItem(key);
  } catch {
    // Closed to this page, so nothing was noted either.
  }
}
