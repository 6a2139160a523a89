// The model of a session: shown, and changed within it.

export { ModelDisplay } from './ModelDisplay.tsx';
export { ModelSwitchPicker } from './ModelSwitchPicker.tsx';
export type { ModelSwitchChange } from './modelSwitch.ts';
