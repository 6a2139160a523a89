// What happens after a payment: waiting for its result, and going on with what waited for it.

export * from './planReturn.ts';
export { PlusActivation } from './PlusActivation.tsx';
export { plusResumeText } from './resumeText.ts';
