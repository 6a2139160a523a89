// Messages that wait for the running turn, and whether the next one joins them or steers.

export { QueuedTray, type QueuedTrayProps } from './QueuedTray.tsx';
export type { QueueOpResult } from './queueActions.ts';
export { useDefaultDelivery, useDelivery, useSteerSupport } from './useDelivery.ts';
export { useQueueActions } from './useQueueActions.ts';
export { useInFlightCount, useQueuedMessages } from './useQueuedMessages.ts';
export { drainQueueLater, useQueueDrain } from './useQueueDrain.ts';
