// The model that does a source's background work.

export { AssistantModel } from './AssistantModel.tsx';
export { AssistantRow } from './AssistantRow.tsx';
export {
  isPlatformSourceDisabled,
  loadAssistantModel,
  saveAssistantModel,
} from './assistantRequests.ts';
export { isSameAccount } from './assistantView.ts';
export type { AssistantChanged } from './useAssistantModel.ts';
export { shortModelName } from './modelNames.ts';
