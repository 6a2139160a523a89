import type { CheckState } from '#kit/ui/index.ts';
import type { ImportCandidateProject } from './importCandidates.ts';

/** The ids of the chosen sessions, by the key of their project. */
export type ImportSelection = ReadonlyMap<string, ReadonlySet<string>>;

type Projects = readonly ImportCandidateProject[];

const RECENT_PROJECT_DAYS = 30;
const DAY_MS = 86_400_000;
const NOTHING: ReadonlySet<string> = new Set();

export function daysAgo(atMs: number, nowMs: number): number {
  return Math.max(0, Math.floor((nowMs - atMs) / DAY_MS));
}

/** All of the projects that were worked on lately. */
export function defaultImportSelection(projects: Projects, nowMs: number): ImportSelection {
  return selectWhere(projects, ({ sessions: [newest] }) =>
    newest && daysAgo(newest.at, nowMs) <= RECENT_PROJECT_DAYS ? () => true : () => false,
  );
}

export function resumeSelection(projects: Projects, ids: readonly string[]): ImportSelection {
  const pending = new Set(ids);
  return selectWhere(projects, () => (id) => pending.has(id));
}

function selectWhere(
  projects: Projects,
  isChosenIn: (project: ImportCandidateProject) => (id: string) => boolean,
): ImportSelection {
  return new Map(
    projects.map((project) => {
      const ids = project.sessions.map(({ id }) => id);
      return [project.key, new Set(ids.filter(isChosenIn(project)))];
    }),
  );
}

export function chosenIn(selection: ImportSelection, key: string): ReadonlySet<string> {
  return selection.get(key) ?? NOTHING;
}

export function projectCheckState(
  { sessions }: ImportCandidateProject,
  chosen: ReadonlySet<string>,
): CheckState {
  if (chosen.size === 0) return 'off';
  return chosen.size >= sessions.length ? 'on' : 'mix';
}

/** How many projects and sessions are chosen, and what that makes of the box for all. */
export function selectionSummary(projects: Projects, selection: ImportSelection) {
  const states = projects.map((project) =>
    projectCheckState(project, chosenIn(selection, project.key)),
  );
  const np = states.filter((state) => state !== 'off').length;
  const ns = projects.reduce((sum, { key }) => sum + chosenIn(selection, key).size, 0);
  const isAll = projects.length > 0 && states.every((state) => state === 'on');
  const all: CheckState = isAll ? 'on' : ns > 0 ? 'mix' : 'off';
  return { np, ns, all };
}

export function toggleProject(
  selection: ImportSelection,
  project: ImportCandidateProject,
): ImportSelection {
  const isOn = projectCheckState(project, chosenIn(selection, project.key)) === 'on';
  const ids = isOn ? [] : project.sessions.map(({ id }) => id);
  return new Map(selection).set(project.key, new Set(ids));
}

export function toggleAllProjects(projects: Projects, selection: ImportSelection): ImportSelection {
  const isOn = selectionSummary(projects, selection).all === 'on';
  return selectWhere(projects, () => () => !isOn);
}

export function toggleSession(
  selection: ImportSelection,
  key: string,
  sessionId: string,
): ImportSelection {
  const chosen = new Set(chosenIn(selection, key));
  if (!chosen.delete(sessionId)) chosen.add(sessionId);
  return new Map(selection).set(key, chosen);
}

/** In the order of the list. */
export function selectedSessionIds(projects: Projects, selection: ImportSelection): string[] {
  return projects.flatMap(({ key, sessions }) => {
    const chosen = chosenIn(selection, key);
    return sessions.flatMap(({ id }) => (chosen.has(id) ? id : []));
  });
}

export function countProjectsWithImports(projects: Projects, ids: readonly string[]): number {
  const imported = new Set(ids);
  return projects.filter(({ sessions }) => sessions.some(({ id }) => imported.has(id))).length;
}
