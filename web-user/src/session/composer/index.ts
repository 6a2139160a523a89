// Where the user writes to an agent, and the ways for other features to write there.

export { ComposerHost, type ComposerProps } from './Composer.tsx';
export { MAX_QUEUED, type ComposerMessage, type DeliveryChoice } from './composerMessage.ts';
export { composerFeature } from './composerFeature.ts';
export { EarlyComposer } from './EarlyComposer.tsx';
export { projectOfDraft, sideChatDraftKey } from './composerDraft.ts';
export { draftFilesOf, moveDraft } from './draftFiles.ts';
export { appendToDraft, findLiveComposer, focusDraft } from './liveComposers.ts';
export { useSlashCommandSource } from './slash/commandSource.ts';
