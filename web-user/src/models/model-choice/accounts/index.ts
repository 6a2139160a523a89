// What all model pickers share, and how other screens reach them.

export { getAccounts, type Accounts } from './accounts.ts';
export { accountsFeature } from './accountsFeature.tsx';
export { useAccounts, usePickerRequest, useRecentModels } from './useAccounts.ts';
export {
  openAccountSettings,
  useModelSettings,
  type AddedSource,
  type ModelSettingsLinks,
} from './useModelSettings.ts';
