// The part of the model menu that lists models by their sources.

export { modelMenuTexts } from './menuTexts.ts';
export { type PickModel } from './ModelRow.tsx';
export { ModelSourceTabs, type ModelSourceTabsProps } from './ModelSourceTabs.tsx';
export { tabDefaultPick, type PickedModel } from './tabDefaultPick.ts';
export { tabOfChoice, type ModelTab } from './tabs.ts';
