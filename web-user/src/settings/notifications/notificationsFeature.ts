import type { Feature } from '#app/feature.ts';
import { NotificationsProvider } from './NotificationsProvider.tsx';

/** The user's notifications, around the whole shell. Their pane is one of the settings'. */
export const notificationsFeature: Feature = {
  name: 'notifications',
  ShellProvider: NotificationsProvider,
};
