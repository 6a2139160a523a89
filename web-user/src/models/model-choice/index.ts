// Which models a task can run with, on whose account, and how hard they think: the words and rules
// behind every picker.

export {
  accountsFeature,
  openAccountSettings,
  useAccounts,
  type Accounts,
} from './accounts/index.ts';
export type {
  ModelChoice,
  ModelChoicePart,
  ModelChoiceSection,
  ModelChoiceSections,
  NewTaskChoice,
  SourcePick,
} from './choice.ts';
export { EffortLabel, type EffortLabelProps } from './EffortLabel.tsx';
export * from './effortLevels.ts';
export { enrichModels } from './enrichModels.ts';
export { harnessesOf, harnessList, subscriptionProvidersOf } from './harnesses.ts';
export * from './lookups.ts';
export { ModelName } from './ModelName.tsx';
export { modelUnavailability, type ModelUnavailability } from './modelUnavailability.ts';
export {
  AutoFallbackNotice,
  PausedSourceNotice,
  type PausedSourceNoticeProps,
} from './notices/index.ts';
export { NewTaskModelPicker, type NewTaskModelPickerProps } from './picker/index.ts';
export { isQuotaPaused, pausedSourceKind } from './pausedSource.ts';
export { buildModelChoiceSections, groupCatalogModels, NO_SECTIONS } from './sections.ts';
export * from './sourceNames.ts';
export * from './switch/index.ts';
export * from './switchRequests.ts';
export * from './ultracode.ts';
export { rememberUltraSkip, ultraSkipped } from './ultraSkip.ts';
export {
  useHarnessModelSections,
  useOtherHarnessSections,
  type HarnessModelSections,
  type OtherHarnessSections,
} from './useHarnessModels.ts';
