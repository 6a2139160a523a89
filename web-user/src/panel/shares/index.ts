// What a project has to look at and to share: its running sites and its files.

export { FilePreviewActions } from './FilePreviewActions.tsx';
export { SitePreviewCard } from './SitePreviewCard.tsx';
