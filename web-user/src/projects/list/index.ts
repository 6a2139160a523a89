// What projects look like and what can be done with them, wherever they are listed.

export { githubUrl } from './githubUrl.ts';
export { ProjectMenu, useRevealProject, type ProjectMenuProps } from './ProjectMenu.tsx';
export { timeAgo } from './timeAgo.ts';
export { usePinProject } from './usePinProject.ts';
