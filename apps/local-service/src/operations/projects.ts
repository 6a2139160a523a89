import { owns, projectOf, type OperationHandler, type OperationHandlers } from '../operation.ts';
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

  'project.Pin': pin(true),
  'project.Unpin': pin(false),
};

function pin(pinned: boolean): OperationHandler {
  return (params, context) => {
    const project = { ...projectOf(params, context), pinned };
    context.state.projects.set(project.project_id, project);
    return shownProject(project);
  };
}

/** Where a project lies on this machine is nobody's business. */
function shownProject({ localDir: _localDir, ...project }: Project): object {
  return project;
}
