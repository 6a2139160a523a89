// The model that does a source's background work.

export { AssistantChoices, type AssistantChoicesProps } from './AssistantChoices.tsx';
export { AssistantRow, type AssistantRowProps } from './AssistantRow.tsx';
