import type { Project, UpdateProjectRequest } from '@qd/contracts/project.ts';

/** What the settings of a project let the user type and choose. */
export interface ProjectSettingsValues {
  name: string;
  desc: string;
  /** Empty for the repository's own default branch. */
  base: string;
  ship: NonNullable<Project['commit_mode']>;
  /** How the agent ships its work when `ship` is `custom`. */
  prompt: string;
  author: NonNullable<Project['commit_author']>;
}

/** What the user has changed and not saved yet. */
export type SettingsEdits = Partial<ProjectSettingsValues>;

export function settingsFormOf(project: Project): ProjectSettingsValues {
  return {
    name: project.name ?? '',
    desc: project.description ?? '',
    base: project.base_branch ?? '',
    ship: project.commit_mode ?? 'pr',
    prompt: project.ship_prompt ?? '',
    author: project.commit_author ?? 'agent',
  };
}

/** The fields that `project.UpdateProject` has to be sent. */
export function settingsPatch(
  stored: ProjectSettingsValues,
  edits: SettingsEdits,
): Omit<UpdateProjectRequest, 'project_id'> {
  const { name, desc, base, ship, prompt, author } = openEdits(stored, trimEdits(edits));
  return {
    ...(name !== undefined && { name }),
    ...(desc !== undefined && { description: desc }),
    ...(base !== undefined && { base_branch: base }),
    ...(ship !== undefined && { commit_mode: ship }),
    ...(prompt !== undefined && { ship_prompt: prompt }),
    ...(author !== undefined && { commit_author: author }),
  };
}

/** The edits that differ from what is stored. The same object when all do. */
export function openEdits(stored: ProjectSettingsValues, edits: SettingsEdits): SettingsEdits {
  const all = Object.entries(edits);
  const open = all.filter(([name, value]) => value !== stored[name as keyof SettingsEdits]);
  return open.length === all.length ? edits : Object.fromEntries(open);
}

export function trimEdits(edits: SettingsEdits): SettingsEdits {
  return Object.fromEntries(Object.entries(edits).map(([name, value]) => [name, value.trim()]));
}
