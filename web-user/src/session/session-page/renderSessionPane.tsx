import { lazy, Suspense, type ReactElement } from 'react';
import { IdleMount, type SessionPane } from '../split/index.ts';

const importPage = () => import('./SessionPage.tsx');
const SessionPage = lazy(() => importPage().then((module) => ({ default: module.SessionPage })));

/** Draws a session for the split view. What the user looks at first comes first. */
export function renderSessionPane(sessionId: string, pane?: SessionPane): ReactElement {
  return (
    <IdleMount now={pane?.active !== false}>
      <Suspense fallback={<div className="page-main" />}>
        <SessionPage sessionId={sessionId} pane={pane} />
      </Suspense>
    </IdleMount>
  );
}

/** By then the app has started, which this page, the largest of all, must not slow down. */
const PRELOAD_AFTER_MS = 1000;

/** Fetches the page of chats before somebody opens one. Returns the undo. */
export function preloadSessionPage(): () => void {
  const timer = setTimeout(() => {
    // Whoever opens a chat tries again, and sees the failure.
    importPage().catch(() => {});
  }, PRELOAD_AFTER_MS);
  return () => clearTimeout(timer);
}
