// How long a model thinks, chosen.

export { EffortPicker, type EffortPickerProps } from './EffortPicker.tsx';
