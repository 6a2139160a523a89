// The sheet in which the user adds or changes an API key, and the model chooser inside it.

export { ByokSheet, type ByokSheetProps } from './ByokSheet.tsx';
export { ModelDualPicker, type ModelDualPickerProps } from './ModelDualPicker.tsx';
export { ProviderField } from './ProviderField.tsx';
export { ConnectionSummary, ModelsHead, SelectedCount } from './SheetParts.tsx';
