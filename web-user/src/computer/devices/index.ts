// The user's computers, by the names that they gave them.

export { deviceOfflineText, noDeviceText, runsOnText } from './deviceTexts.ts';
export { useDeviceName, useDeviceOffline } from './useDevice.ts';
