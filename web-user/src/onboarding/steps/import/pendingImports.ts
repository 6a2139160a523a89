import type { LocalSession } from '@qd/core/platform/localImport.ts';
import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import type { ImportCandidateProject } from './importCandidates.ts';

// The sessions that an import has not come to yet, by the ids that their own tools gave them. An app
// that is quit meanwhile goes on with them at its next start.

export interface ImportPendingStore {
  save: (originalSessionIds: readonly string[]) => void;
  clear: () => void;
}

const pendingKey = (userId: string) => `onboarding.importPending.${userId}`;

export function createPendingStore(storage: PlatformStorage, userId: string): ImportPendingStore {
  // Without the list an import that was cut off can't be continued, but begun again.
  return {
    save: (ids) => void storage.set('prefs', pendingKey(userId), [...ids]).catch(() => undefined),
    clear: () => void storage.delete('prefs', pendingKey(userId)).catch(() => undefined),
  };
}

export function readPendingImports(storage: PlatformStorage, userId: string): Promise<unknown> {
  return storage.get('prefs', pendingKey(userId));
}

/** Those of the candidates that are still to be imported, as they are listed. */
export function resumeSessionIds(
  stored: unknown,
  projects: readonly ImportCandidateProject[],
  byId: ReadonlyMap<string, LocalSession>,
): string[] {
  const pending = new Set(Array.isArray(stored) ? stored.filter(isText) : []);
  return projects
    .flatMap(({ sessions }) => sessions.map(({ id }) => id))
    .filter((id) => pending.has(byId.get(id)?.originalSessionId ?? ''));
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
