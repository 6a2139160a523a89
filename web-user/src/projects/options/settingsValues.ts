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

/** What `project.UpdateProject` is to write: whatever the user has changed, without outer blanks. */
export function settingsPatch(
  stored: ProjectSettingsValues,
  changes: Partial<ProjectSettingsValues>,
): Omit<UpdateProjectRequest, 'project_id'> {
  const changed = <Name extends keyof ProjectSettingsValues>(name: Name) => {
    const value = changes[name]?.trim() as ProjectSettingsValues[Name] | undefined;
    return value === stored[name] ? undefined : value;
  };
  const patch = {
    name: changed('name'),
    description: changed('desc'),
    base_branch: changed('base'),
    commit_mode: changed('ship'),
    ship_prompt: changed('prompt'),
    commit_author: changed('author'),
  };
  return Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined));
}
