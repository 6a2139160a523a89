// The settings: one page for the panes that features register.

export { settingsFeature } from './settingsFeature.tsx';
