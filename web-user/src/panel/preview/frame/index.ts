// One preview tab: its page, and what stands in the page's place when it can't be shown.

export { openSiteInWindow } from './openSiteInWindow.ts';
export { PreviewTabFrame } from './PreviewTabFrame.tsx';
export { useOpenSite, type SiteAccess } from './useOpenSite.ts';
