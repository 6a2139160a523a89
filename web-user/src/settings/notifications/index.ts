// What the service tells the user, in the inbox and by the system.

export { useUnreadCount } from './inbox/index.ts';
export { INBOX_ROUTE } from './notificationRoute.ts';
export { notificationsFeature } from './notificationsFeature.ts';
