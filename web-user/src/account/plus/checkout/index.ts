// Buying the plan: the sheet that offers it, and the way to the payment page.

export { useCachedLatency } from './latency.ts';
export { PlusSheet } from './PlusSheet.tsx';
