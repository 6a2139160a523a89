// The user's subscriptions to models elsewhere, and signing in to them on the cloud server.

export { ConnectDialog, type ConnectDialogProps } from './ConnectDialog.tsx';
export { NewSubscriptionSteps, type NewSubscriptionStepsProps } from './NewSubscriptionSteps.tsx';
export { SubscriptionsSection, type SubscriptionsSectionProps } from './SubscriptionsSection.tsx';
export { useHarnessOfProvider } from './useHarnessOfProvider.ts';
