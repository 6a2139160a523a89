// What all model pickers share, and how other screens reach them.

export { accountsFeature } from './accountsFeature.tsx';
export { useAccounts, usePickerRequest, useRecentModels } from './useAccounts.ts';
export {
  openAccountSettings,
  useModelSettings,
  type ModelSettingsLinks,
} from './useModelSettings.ts';
