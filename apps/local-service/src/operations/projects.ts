import { owns, projectOf, type OperationHandlers } from '../operation.ts';
import { readText } from '../params.ts';
import type { Project } from '../state.ts';

export const projectHandlers: OperationHandlers = {
  'project.ListProjects'(params, context) {
    const workspaceId = readText(params, 'workspace_id');
    const projects = [...context.state.projects.values()].filter(
      ({ workspace_id }) =>
        owns(context, workspace_id) && workspace_id === (workspaceId ?? workspace_id),
    );
    return { projects: projects.map(shownProject) };
  },

  'project.GetProject': (params, context) => shownProject(projectOf(params, context)),
};

/** Where a project lies on this machine is nobody's business. */
function shownProject({ localDir: _localDir, ...project }: Project): object {
  return project;
}
