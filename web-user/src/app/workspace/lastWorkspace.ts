/*
 * Keeps the id of the last workspace in the `prefs` storage, under a key for each server, or the
 * plain key when no server is given. Reading falls back to the plain key when the server's own
 * holds nothing.
 */
import type { PlatformStorage } from '@qd/core/platform/storage.ts';

const LAST_WORKSPACE_KEY = 'workspace.lastId';

/** Each server has workspaces of its own. */
function lastWorkspaceKey(server: string | undefined): string {
  return server ? `${LAST_WORKSPACE_KEY}@${server}` : LAST_WORKSPACE_KEY;
}

/** The workspace of the last visit. Rejects when the storage fails. */
export async function readLastWorkspace(
  storage: Pick<PlatformStorage, 'get'>,
  server: string | undefined,
): Promise<string | undefined> {
  const id =
    (await storage.get('prefs', lastWorkspaceKey(server))) ||
    (await storage.get('prefs', LAST_WORKSPACE_KEY));
  return typeof id === 'string' && id !== '' ? id : undefined;
}

export async function rememberWorkspace(
  storage: Pick<PlatformStorage, 'set' | 'delete'>,
  server: string | undefined,
  workspaceId: string,
): Promise<void> {
  const key = lastWorkspaceKey(server);
  await storage.set('prefs', key, workspaceId);
  // Deleted only after the new id is stored, so a failed write doesn't lose the old one.
  if (key !== LAST_WORKSPACE_KEY) await storage.delete('prefs', LAST_WORKSPACE_KEY);
}
