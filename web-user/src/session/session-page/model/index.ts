// With which model and effort a session works, and how its page changes that.

export { SessionModelPicker } from './SessionModelPicker.tsx';
export { useModelControls, type ModelControls } from './useModelControls.ts';
