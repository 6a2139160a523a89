// The top of a session's page.

export { useParentSessionTitle } from './parentSession.ts';
export { SessionPageHeader } from './SessionPageHeader.tsx';
export { SessionPaneHeader } from './SessionPaneHeader.tsx';
