// The previews of a session, without their faces: tabs, addresses, notes on pages, and the messages
// between the panel and a previewed page.

export * from './annotations.ts';
export { useAnnotationDraft, useAnnotationStore } from './annotationStore.ts';
export * from './previewAddress.ts';
export * from './previewDocking.ts';
export * from './previewRunSite.ts';
export * from './previewShellMessages.ts';
export { previewStore, usePreviewState } from './previewStore.ts';
export { previewTabLabel, type PreviewTab, type PreviewTabs } from './previewTabModel.ts';
export { previewTexts } from './previewTexts.ts';
export * from './previewView.ts';
