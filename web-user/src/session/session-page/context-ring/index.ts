// How much of the model's context a chat takes.

export { ContextRing, type ContextRingProps } from './ContextRing.tsx';
export { SessionContextRing } from './SessionContextRing.tsx';
