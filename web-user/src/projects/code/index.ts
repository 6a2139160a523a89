// The files and commits of a project, as its page shows them.

export { CommitsCard } from './commits/CommitsCard.tsx';
export { CommitsPage } from './commits/CommitsPage.tsx';
export { FilesCard } from './files/FilesCard.tsx';
export { ProjectTreePage } from './files/ProjectTreePage.tsx';
