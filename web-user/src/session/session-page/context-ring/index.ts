// How much of the model's context a chat takes.

export { SessionContextRing } from './SessionContextRing.tsx';
