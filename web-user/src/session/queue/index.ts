// Messages that wait for the running turn, and whether the next one joins them or steers.

export { QueuedTray, type QueuedTrayProps } from './QueuedTray.tsx';
export type { QueueActions, QueueFailure, QueueOpResult } from './queueActions.ts';
export { queueTexts } from './queueTexts.ts';
export {
  useDefaultDelivery,
  useDelivery,
  useSteerSupport,
  type SteerSupport,
} from './useDelivery.ts';
export { useQueueActions, type QueueActionsOptions } from './useQueueActions.ts';
export { useInFlightCount, useQueuedMessages, type LiveQueue } from './useQueuedMessages.ts';
export { drainQueueLater, useQueueDrain } from './useQueueDrain.ts';
