import { Suspense, type ReactElement } from 'react';
import { latePage } from '#app/late-parts/index.ts';
import { EarlyComposer } from '../composer/index.ts';
import { IdleMount, type SessionPane } from '../split/index.ts';
import { Opening } from './Opening.tsx';

const SessionPage = latePage(async () => (await import('./SessionPage.tsx')).SessionPage);

/** Fetches the page of chats. From then on it is drawn at once. */
export const loadSessionPage = SessionPage.load;

/** Draws a session for the split view. What the user looks at first comes first. */
export function renderSessionPane(sessionId: string, pane?: SessionPane): ReactElement {
  const isInUse = pane?.active !== false;
  return (
    <IdleMount now={isInUse}>
      <Suspense fallback={<PageOnItsWay sessionId={isInUse ? sessionId : undefined} />}>
        <SessionPage sessionId={sessionId} pane={pane} />
      </Suspense>
    </IdleMount>
  );
}

function PageOnItsWay({ sessionId }: { sessionId: string | undefined }) {
  return (
    <div className="page-main">
      <Opening isLoading />
      {sessionId && <EarlyComposer key={sessionId} sessionId={sessionId} />}
    </div>
  );
}

/** By then the app has started, which this page, the largest of all, must not slow down. */
const PRELOAD_AFTER_MS = 1000;

/** Fetches the page of chats before somebody opens one. Returns the undo. */
export function preloadSessionPage(): () => void {
  const timer = setTimeout(() => void SessionPage.preload(), PRELOAD_AFTER_MS);
  return () => clearTimeout(timer);
}
