// The user's subscriptions to models elsewhere, and signing in to them on the cloud server.

export { ConnectDialog } from './ConnectDialog.tsx';
export { NewSubscriptionSteps } from './NewSubscriptionSteps.tsx';
export { SubscriptionsSection } from './SubscriptionsSection.tsx';
export { useHarnessOfProvider } from './useHarnessOfProvider.ts';
