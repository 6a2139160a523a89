// The sheet in which the user adds or changes an API key, and the model chooser inside it.

export { ByokSheet } from './ByokSheet.tsx';
export { ModelDualPicker } from './ModelDualPicker.tsx';
export { ProviderField } from './ProviderField.tsx';
export { ConnectionSummary, ModelsHead, SelectedCount } from './SheetParts.tsx';
