// The chips that show with what a task runs, and their menu.

export { ModelPickerMenu } from './ModelPickerMenu.tsx';
export { NewTaskModelPicker, type NewTaskModelPickerProps } from './NewTaskModelPicker.tsx';
export { useModelPicker, type ModelPickerState } from './useModelPicker.ts';
