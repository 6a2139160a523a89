// The user's computers, by the names that they gave them.

export { loadDeviceNames } from './deviceNames.ts';
export { deviceOfflineText, noDeviceText, runsOnText } from './deviceTexts.ts';
export { useDeviceName, useDeviceOffline } from './useDevice.ts';
