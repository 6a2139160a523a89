import type { Environment, User, Workspace } from '@qd/contracts/workspace.ts';
import { isRecord } from '@qd/core/json.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';

/** What the service answered last time: enough to draw the page before it answers again. */
export interface LastVisit {
  user: User;
  workspace: Workspace;
  /** Null: there was no cloud server. */
  env: Environment | null;
}

/** Among the data that go when the user signs out or another one signs in. */
const NAMESPACE = 'sessionCache';

/** Each server has users of its own. */
const keyOf = (server: string | undefined) => `lastVisit@${server ?? ''}`;

/** Undefined when the last visit was somebody else's, or can't be read. */
export async function readLastVisit(
  storage: Pick<PlatformStorage, 'get'>,
  server: string | undefined,
  userId: string,
): Promise<LastVisit | undefined> {
  const stored = await storage.get(NAMESPACE, keyOf(server)).catch(() => undefined);
  if (!isRecord(stored) || !isRecord(stored.user) || !isRecord(stored.workspace)) return undefined;
  const { user, workspace, env } = stored as unknown as LastVisit;
  const isWhole = typeof workspace.workspace_id === 'string' && (env === null || isRecord(env));
  return isWhole && user.user_id === userId ? { user, workspace, env } : undefined;
}

export function rememberVisit(
  storage: Pick<PlatformStorage, 'set'>,
  server: string | undefined,
  visit: LastVisit,
): Promise<void> {
  return storage.set(NAMESPACE, keyOf(server), visit);
}
