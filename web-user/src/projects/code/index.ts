// The files and commits of a project, as its page shows them.

export { CommitsCard, type CommitsCardProps } from './commits/CommitsCard.tsx';
export { CommitsPage, type CommitsPageProps } from './commits/CommitsPage.tsx';
export { FilesCard, type FilesCardProps } from './files/FilesCard.tsx';
export { ProjectTreePage, type ProjectTreePageProps } from './files/ProjectTreePage.tsx';
