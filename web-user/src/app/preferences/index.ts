// What the user has chosen for the interface.

export { applyAppearance, readAppearance, type Scheme } from './appearance.ts';
export { fullAccessIntroSeen, markFullAccessIntroSeen } from './fullAccessIntro.ts';
export { readPreferences, type Preferences } from './preferences.ts';
export {
  PreferencesProvider,
  usePreferences,
  type PreferencesValue,
} from './PreferencesProvider.tsx';
export { readSetting, writeSettings } from './userConfig.ts';
