import { lazy, Suspense, useState, type ComponentType, type ReactElement } from 'react';
import { IdleMount, type SessionPane } from '../split/index.ts';
import { Opening } from './Opening.tsx';
import type { SessionPageProps } from './SessionPage.tsx';

let loadedPage: ComponentType<SessionPageProps> | undefined;
const LazyPage = lazy(async () => ({ default: await loadSessionPage() }));

/** Fetches the page of chats. From then on it is drawn at once. */
export async function loadSessionPage() {
  const { SessionPage } = await import('./SessionPage.tsx');
  loadedPage = SessionPage;
  return SessionPage;
}

/** Draws a session for the split view. What the user looks at first comes first. */
export function renderSessionPane(sessionId: string, pane?: SessionPane): ReactElement {
  return (
    <IdleMount now={pane?.active !== false}>
      <Suspense fallback={<PageOnItsWay />}>
        <Page sessionId={sessionId} pane={pane} />
      </Suspense>
    </IdleMount>
  );
}

function PageOnItsWay() {
  return (
    <div className="page-main">
      <Opening isLoading />
    </div>
  );
}

/** React waits for a lazy component even when that is there, and shows an empty page meanwhile. */
function Page(props: SessionPageProps) {
  const [SessionPage] = useState(() => loadedPage ?? LazyPage);
  return <SessionPage {...props} />;
}

/** By then the app has started, which this page, the largest of all, must not slow down. */
const PRELOAD_AFTER_MS = 1000;

/** Fetches the page of chats before somebody opens one. Returns the undo. */
export function preloadSessionPage(): () => void {
  const timer = setTimeout(() => {
    // Whoever opens a chat tries again, and sees the failure.
    loadSessionPage().catch(() => {});
  }, PRELOAD_AFTER_MS);
  return () => clearTimeout(timer);
}
