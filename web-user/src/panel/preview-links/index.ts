export * from './previewLinkFeature.ts';
export { setPreviewLinkHost } from './previewLink.ts';
export { PreviewOpenProvider, type PreviewOpener } from './SitePreviewLink.tsx';
