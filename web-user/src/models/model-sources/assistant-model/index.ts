// The model that does a source's background work.

export { AssistantModel, type AssistantModelProps } from './AssistantModel.tsx';
export { AssistantRow, type AssistantRowProps } from './AssistantRow.tsx';
export {
  isPlatformSourceDisabled,
  loadAssistantModel,
  saveAssistantModel,
} from './assistantRequests.ts';
export { isSameAccount } from './assistantView.ts';
export type { AssistantChanged } from './useAssistantModel.ts';
export { shortModelName } from './modelNames.ts';
