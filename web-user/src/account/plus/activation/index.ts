// What happens after a payment: waiting for its result, and going on with what waited for it.

export { checkoutPhase, isWaitingPhase, type CheckoutPhase } from './checkoutPhase.ts';
export * from './planReturn.ts';
export { PlusActivation, type PlusActivationProps } from './PlusActivation.tsx';
export { plusResumeText } from './resumeText.ts';
