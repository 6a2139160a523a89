// Where the user writes to an agent, and the ways for other features to write there.

export { Composer, ComposerHost, type ComposerProps } from './Composer.tsx';
export type { ComposerMemory } from './composerMemory.ts';
export { MAX_QUEUED, type ComposerMessage, type DeliveryChoice } from './composerMessage.ts';
export { composerFeature } from './composerFeature.ts';
export {
  appendToDraft,
  findLiveComposer,
  focusDraft,
  registerComposerCommands,
  sideChatDraftKey,
} from './liveComposers.ts';
export {
  slashCommandSource,
  useSlashCommandSource,
  type SlashCommandSource,
} from './slash/commandSource.ts';
