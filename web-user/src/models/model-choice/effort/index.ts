// How long a model thinks, chosen.

export { EffortPicker } from './EffortPicker.tsx';
