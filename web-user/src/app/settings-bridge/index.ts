// What parts of the settings need around them, wherever they are shown.

export { checkoutReturn, type CheckoutReturn } from './checkoutReturn.ts';
export type { ConnectorResult, ConnectorResults } from './connectorResults.ts';
export type { DeviceInventory, InventoryItem, PromoteOptions } from './deviceInventory.ts';
export { useLocalFolderLabels, type LocalFolderLabels } from './localFolderLabels.ts';
export { loginMethodsLabel } from './loginMethods.ts';
export { SettingsBridge } from './SettingsBridge.tsx';
export {
  SettingsHostProvider,
  useSettingsHost,
  useSettingsHostPrefs,
  type SettingsHost,
  type SettingsPrefs,
} from './settingsHost.ts';
export {
  hasSettingsPane,
  isKnownSettingsPane,
  settingsTarget,
  settingsUrl,
  type SettingsTarget,
} from './settingsLinks.ts';
export { useSettingsPanes } from './useSettingsPanes.ts';
