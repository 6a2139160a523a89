// What projects look like and what can be done with them, wherever they are listed.

export { githubUrl } from './githubUrl.ts';
export { ProjectActionsMenu, type ProjectActionsMenuProps } from './ProjectActionsMenu.tsx';
export { canRevealProject, revealErrorText } from './revealProject.ts';
export { timeAgo } from './timeAgo.ts';
