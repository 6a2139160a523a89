// How much of the model's context a chat takes.

export { ContextRing } from './ContextRing.tsx';
export { SessionContextRing } from './SessionContextRing.tsx';
