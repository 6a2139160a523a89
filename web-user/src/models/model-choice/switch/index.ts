// The model of a session: shown, and changed within it.

export { ModelDisplay, type ModelDisplayProps } from './ModelDisplay.tsx';
export { ModelSwitchPicker, type ModelSwitchPickerProps } from './ModelSwitchPicker.tsx';
export type { ModelSwitchChange, SwitchPreview } from './modelSwitch.ts';
