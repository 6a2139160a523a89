// The one way to delete a project.

export { DeleteProjectDialog } from './DeleteProjectDialog.tsx';
export { useDeleteProject } from './useDeleteProject.tsx';
