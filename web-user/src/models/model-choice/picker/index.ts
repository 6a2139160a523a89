// The chips that show with what a task runs, and their menu.

export { ModelPickerMenu } from './ModelPickerMenu.tsx';
export { NewTaskModelPicker } from './NewTaskModelPicker.tsx';
export { useModelPicker } from './useModelPicker.ts';
