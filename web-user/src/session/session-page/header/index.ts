// The top of a session's page.

export { spawnedParentId, useParentSessionTitle } from './parentSession.ts';
export { SessionPageHeader } from './SessionPageHeader.tsx';
export { SessionPaneHeader } from './SessionPaneHeader.tsx';
