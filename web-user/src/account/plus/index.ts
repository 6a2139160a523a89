// The Plus plan: what it is, what it costs, and the small pieces that its screens are made of.

export { forgetCheckoutReturn, parseCheckoutReturn, type CheckoutResult } from './checkoutQuery.ts';
export { CountryFlag } from './CountryFlag.tsx';
export * from './offer.ts';
export { PayReturnFlow } from './PayReturnFlow.tsx';
export * from './planErrors.ts';
export * from './planGeos.ts';
export * from './planSpecs.ts';
export * from './planState.ts';
export * from './planTimes.ts';
export * from './plusPieces.tsx';
export { useSubscription } from './useSubscription.ts';
export * from './vendors.ts';
