import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { translate } from '#kit/text/language.ts';
import { localTexts as texts } from './localTexts.ts';
import { folderKey, OWN_SESSIONS_KEY } from './localSessions.ts';

export interface SessionFolder {
  key: string;
  label: string;
  items: readonly LocalSession[];
}

/** In the order of their first sessions. */
export function groupByFolder(sessions: readonly LocalSession[]): readonly SessionFolder[] {
  const folders = Map.groupBy(sessions, folderKey);
  const labels = folderLabels([...folders.keys()]);
  return [...folders].map(([key, items]) => ({ key, label: labels.get(key) ?? key, items }));
}

/**
 * What each folder is called in the list: its last name, with as many names before it as tell it from
 * the others.
 */
function folderLabels(keys: readonly string[]): ReadonlyMap<string, string> {
  const ancestors = [...new Set(keys.filter(isPath).flatMap(dashedAncestors))].toSorted(
    (a, b) => b.length - a.length,
  );
  const folders = keys.map((key) => ({ key, names: namesOf(key, ancestors), depth: 1 }));
  const labelOf = ({ key, names, depth }: (typeof folders)[number]) =>
    names.slice(-depth).join('/') || key;

  for (let hasGrown = true; hasGrown;) {
    hasGrown = false;
    for (const alike of Map.groupBy(folders, labelOf).values()) {
      if (alike.length < 2) continue;
      for (const folder of alike) {
        if (folder.depth >= folder.names.length) continue;
        folder.depth += 1;
        hasGrown = true;
      }
    }
  }
  return new Map(folders.map((folder) => [folder.key, labelOf(folder)]));
}

function namesOf(key: string, ancestors: readonly string[]): string[] {
  if (key === OWN_SESSIONS_KEY) return [translate(texts.own)];
  if (isPath(key)) return key.split('/').filter(Boolean);
  // One of the tool's own names, which hold the whole path.
  const ancestor = ancestors.find(
    (dashed) => key.length > dashed.length + 1 && key.startsWith(`${dashed}-`),
  );
  return [ancestor === undefined ? key : key.slice(ancestor.length + 1)];
}

function isPath(key: string): boolean {
  return key.startsWith('/');
}

/** `/a/b/c` → `-a`, `-a-b` */
function dashedAncestors(path: string): string[] {
  const names = path.split('/').filter(Boolean);
  return names
    .slice(0, -1)
    .map((_, index) => `/${names.slice(0, index + 1).join('/')}`.replace(/[^A-Za-z0-9]/g, '-'));
}
