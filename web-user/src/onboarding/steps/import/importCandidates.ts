import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import type { AppServices } from '#app/appServices.ts';
import {
  fillClaudeCwd,
  filterImportables,
  groupByFolder,
  importTitle,
  isImportable,
  lookupImported,
} from '#computer/session-import/local/index.ts';

/** A folder in which other tools have worked. */
export interface ImportCandidateProject {
  key: string;
  /** As short as tells it from the others. */
  name: string;
  path: string;
  /** The newest first. */
  sessions: readonly ImportCandidate[];
}

export interface ImportCandidate {
  id: string;
  title: string;
  /** When it was last used, in epoch milliseconds. */
  at: number;
}

export interface ImportCandidates {
  projects: readonly ImportCandidateProject[];
  /** All that were found, also those that can't be imported. */
  byId: ReadonlyMap<string, LocalSession>;
}

/** The sessions on this computer that aren't in the service yet. */
export async function scanImportCandidates(
  port: Pick<LocalImportPort, 'scan'>,
  call: AppServices['api']['call'],
): Promise<ImportCandidates> {
  const sessions = fillClaudeCwd((await port.scan()).sessions);
  const importable = sessions.filter(isImportable);
  // Without an answer all count as new. The service refuses what it has already.
  const imported = await lookupImported(importable, call).catch(() => new Map<string, string>());
  const listed = filterImportables(importable, {
    source: 'all',
    query: '',
    show: new Set(),
    hide: new Set(imported.keys()),
  });
  return {
    projects: groupByFolder(listed).map(({ key, label, items }) => ({
      key,
      name: label,
      path: shortHomePath(key),
      sessions: items
        .map((session) => ({ id: session.id, title: importTitle(session), at: session.modifiedAt }))
        .toSorted((a, b) => b.at - a.at),
    })),
    byId: new Map(sessions.map((session) => [session.id, session])),
  };
}

/** `/home/lin/tea` → `~/tea` */
function shortHomePath(path: string): string {
  return path.replace(/^\/(?:Users|home)\/[^/]+(?=\/|$)/, '~');
}
