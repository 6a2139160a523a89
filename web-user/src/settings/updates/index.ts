// The app's own updates: what becomes of them, and the one step that is next.

export { getUpdateController, useUpdateController } from './updateAccess.ts';
export { UpdateButton } from './UpdateButton.tsx';
export { UpdateSection } from './UpdateSection.tsx';
export { isReadyToInstall } from './updateRules.ts';
export { updatesFeature } from './updatesFeature.ts';
export { updateItemState } from './updateWords.ts';
export { useVersionLabel } from './useVersionLabel.ts';
