// The top of a session's page.

export { spawnedParentId, useParentSessionTitle } from './parentSession.ts';
export { SessionHeader, type SessionHeaderProps } from './SessionHeader.tsx';
export { SessionPaneHeader, type SessionPaneHeaderProps } from './SessionPaneHeader.tsx';
