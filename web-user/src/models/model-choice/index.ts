// Which models a task can run with, on whose account, and how hard they think: the words and rules
// behind every picker.

export { accountsFeature, openAccountSettings } from './accounts/index.ts';
export type { ModelChoice, ModelChoiceSections, NewTaskChoice, SourcePick } from './choice.ts';
export * from './effortLevels.ts';
export { harnessesOf, subscriptionProvidersOf } from './harnesses.ts';
export * from './lookups.ts';
export { ModelName } from './ModelName.tsx';
export { AutoFallbackNotice, PausedSourceNotice } from './notices/index.ts';
export { NewTaskModelPicker } from './picker/index.ts';
export { buildModelChoiceSections } from './sections.ts';
export * from './sourceNames.ts';
export * from './switch/index.ts';
export * from './switchRequests.ts';
export * from './ultracode.ts';
export { useHarnessModelSections } from './useHarnessModels.ts';
