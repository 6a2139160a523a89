import { lazy, Suspense } from 'react';
import type { AppServices } from '#app/appServices.ts';

/** Comes with the page of a chat. */
const ApprovalDockHost = lazy(() =>
  import('./ApprovalDockHost.tsx').then((module) => ({ default: module.ApprovalDockHost })),
);

/** Puts the dock above the composers of sessions. Returns the undo. */
export function registerApprovalIntervention({
  slots,
}: Pick<AppServices['registries'], 'slots'>): () => void {
  return slots.register({
    id: 'approvals.intervention',
    slot: 'composer.intervention',
    render: ({ session: { session_id: sessionId } }) => (
      <Suspense key={sessionId}>
        <ApprovalDockHost sessionId={sessionId} />
      </Suspense>
    ),
  });
}
