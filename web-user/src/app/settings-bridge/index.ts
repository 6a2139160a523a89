// What parts of the settings need around them, wherever they are shown.

export type { ConnectorResult } from './connectorResults.ts';
export type { DeviceInventory, InventoryItem } from './deviceInventory.ts';
export { useLocalFolderLabels } from './localFolderLabels.ts';
export { loginMethodsLabel } from './loginMethods.ts';
export { SettingsBridge } from './SettingsBridge.tsx';
export {
  SettingsHostProvider,
  useSettingsHost,
  useSettingsHostPrefs,
  type SettingsHost,
  type SettingsPrefs,
} from './settingsHost.ts';
export { hasSettingsPane, settingsTarget, settingsUrl } from './settingsLinks.ts';
export { useSettingsPanes } from './useSettingsPanes.ts';
