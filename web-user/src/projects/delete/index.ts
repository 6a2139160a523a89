// The one way to delete a project.

export { DeleteProjectDialog, type DeleteProjectDialogProps } from './DeleteProjectDialog.tsx';
export { useDeleteProject } from './useDeleteProject.tsx';
