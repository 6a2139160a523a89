// What projects look like and what can be done with them, wherever they are listed.

export { githubUrl } from './githubUrl.ts';
export { chatCountOf, isOpenSession } from './projectActivity.ts';
export { projectBadge, projectNoticeBadge } from './projectBadge.ts';
export { ProjectMenu, useRevealProject } from './ProjectMenu.tsx';
export { projectSourceIcon, projectSourceNames } from './projectSources.ts';
export { ProjectTile } from './ProjectTile.tsx';
export { revealTexts } from './revealProject.ts';
export { usePinProject } from './usePinProject.ts';
