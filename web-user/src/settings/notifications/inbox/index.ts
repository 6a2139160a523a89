// The user's notifications: the page's copy of them. Their pane is loaded when it is opened.

export { InboxProvider, useUnreadCount } from './InboxProvider.tsx';
