import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { translate } from '#kit/text/language.ts';
import { localTexts as texts } from './localTexts.ts';

/** `own`: this app had it run. `temp`: it worked in a folder that the system empties. */
export type ImportCategory = 'own' | 'temp' | 'normal';
/** Those that are listed only when the user wants it. */
export type HiddenCategory = Exclude<ImportCategory, 'normal'>;

/** In place of a folder, for all that the app itself had run. */
export const OWN_SESSIONS_KEY = 'tolvenar:own';

const OWN_CWD = /\/harness\/(?:chats|projects)\/(?:ses|prj)_[0-9a-z]+(?:\/|$)/;
/** The tool's own names of folders have dashes for all that is no letter or digit. */
const OWN_PROJECT_DIR = /-harness-(?:chats|projects)-(?:ses|prj)-[0-9a-z]+(?:-|$)/;
const TEMP_FOLDERS = ['/tmp/', '/private/tmp/', '/var/folders/', '/private/var/folders/'];

export function importCategory({ source, cwd, projectDir }: LocalSession): ImportCategory {
  if (!cwd) return source === 'claude_code' && OWN_PROJECT_DIR.test(projectDir) ? 'own' : 'normal';
  if (OWN_CWD.test(cwd)) return 'own';
  const folder = `${cwd.replace(/\/+$/, '')}/`;
  return TEMP_FOLDERS.some((temp) => folder.startsWith(temp)) ? 'temp' : 'normal';
}

export function isImportable({ tooLarge }: LocalSession): boolean {
  return !tooLarge;
}

/** By which sessions are grouped. */
export function folderKey(session: LocalSession): string {
  const { source, cwd, projectDir } = session;
  if (importCategory(session) === 'own') return OWN_SESSIONS_KEY;
  return cwd || (source === 'codex' ? `Codex ${projectDir}` : projectDir);
}

/** Gives sessions without a working folder the one that most others of their project have. */
export function fillClaudeCwd(sessions: readonly LocalSession[]): readonly LocalSession[] {
  const counts = new Map<string, Map<string, number>>();
  for (const { source, projectDir, cwd } of sessions) {
    if (source !== 'claude_code' || !cwd) continue;
    const ofProject = counts.get(projectDir) ?? new Map<string, number>();
    counts.set(projectDir, ofProject.set(cwd, (ofProject.get(cwd) ?? 0) + 1));
  }
  // Sorting keeps the order of equals, so the folder of the newest session wins a tie.
  const usual = new Map(
    [...counts].map(([dir, ofProject]) => [
      dir,
      [...ofProject].toSorted(([, a], [, b]) => b - a)[0]?.[0],
    ]),
  );
  return sessions.map((session) => {
    const cwd = session.source === 'claude_code' && usual.get(session.projectDir);
    return session.cwd || !cwd ? session : { ...session, cwd };
  });
}

const COMMAND_TAG = /<\/?command-[a-z-]*>?…?/g;

/** A title as the user typed it, where the tool has kept its own markup of a command. */
export function commandTitle(title: string): string {
  if (!title.includes('<command-')) return title;
  const valueOf = (tag: string) =>
    title.split(`<command-${tag}>`, 2)[1]?.split('<', 1)[0]?.trim() ?? '';
  const command =
    valueOf('name') ||
    valueOf('message')
      .replace(/ is running(?:…|\.\.\.)?$/, '')
      .trim();
  if (!command) return title.replace(COMMAND_TAG, ' ').replace(/\s+/g, ' ').trim();
  return [command.startsWith('/') ? command : `/${command}`, valueOf('args')]
    .filter(Boolean)
    .join(' ');
}

export function importTitle({ title = '', originalSessionId }: LocalSession): string {
  return commandTitle(title) || translate(texts.untitled, { id: originalSessionId.slice(0, 8) });
}

export type SourceFilter = LocalSession['source'] | 'all';

export interface ImportFilter {
  source: SourceFilter;
  query: string;
  /** The categories that are listed as well. */
  show: ReadonlySet<ImportCategory>;
  /** The ids of sessions that are never listed. */
  hide: ReadonlySet<string>;
}

export function filterImportables(
  sessions: readonly LocalSession[],
  { source, query, show, hide }: ImportFilter,
): readonly LocalSession[] {
  const wanted = query.trim().toLowerCase();
  return sessions.filter((session) => {
    if (hide.has(session.id) || (source !== 'all' && session.source !== source)) return false;
    const category = importCategory(session);
    if (category !== 'normal' && !show.has(category)) return false;
    return (
      !wanted || `${importTitle(session)} ${folderKey(session)}`.toLowerCase().includes(wanted)
    );
  });
}

/** How many sessions no filter would bring back. */
export function hiddenCount(
  sessions: readonly LocalSession[],
  { show, hide }: Pick<ImportFilter, 'show' | 'hide'>,
): number {
  const all = { source: 'all', query: '', show, hide } as const;
  return sessions.length - filterImportables(sessions, all).length;
}

export type EmptyListKind = 'none' | 'noMatch' | 'allImported' | 'allHidden';

/** Why nothing is listed. */
export function emptyListKind(
  sessions: readonly LocalSession[],
  { source, query, hide }: ImportFilter,
): EmptyListKind {
  if (sessions.length === 0) return 'none';
  if (query.trim() || source !== 'all') return 'noMatch';
  return sessions.every(({ id }) => hide.has(id)) ? 'allImported' : 'allHidden';
}
