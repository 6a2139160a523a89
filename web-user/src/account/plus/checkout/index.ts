// Buying the plan: the sheet that offers it, and the way to the payment page.

export { stopExternalWatch } from './externalWatch.ts';
export { useCachedLatency } from './latency.ts';
export { PlusSheet, type PlusSheetProps } from './PlusSheet.tsx';
