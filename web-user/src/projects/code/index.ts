// The files and commits of a project, as its page shows them.

export { CommitsCard, type CommitsCardProps } from './commits/CommitsCard.tsx';
export { CommitsPage, type CommitsPageProps } from './commits/CommitsPage.tsx';
export { isNotOnCloudError } from './notices.tsx';
