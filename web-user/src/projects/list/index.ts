// What can be done with a project from wherever it is listed.

export { githubUrl } from './githubUrl.ts';
export { ProjectActionsMenu, type ProjectActionsMenuProps } from './ProjectActionsMenu.tsx';
export { canRevealProject, revealErrorText } from './revealProject.ts';
