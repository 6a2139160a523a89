// The browser of a session, with its tabs and its address bar.

export { PreviewTab } from './PreviewTab.tsx';
