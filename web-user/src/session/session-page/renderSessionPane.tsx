import type { ReactElement } from 'react';
import { IdleMount, type SessionPane } from '../split/index.ts';
import { SessionPage } from './SessionPage.tsx';

/** Draws a session for the split view. What the user looks at first comes first. */
export function renderSessionPane(sessionId: string, pane?: SessionPane): ReactElement {
  return (
    <IdleMount now={pane?.active !== false}>
      <SessionPage sessionId={sessionId} pane={pane} />
    </IdleMount>
  );
}
