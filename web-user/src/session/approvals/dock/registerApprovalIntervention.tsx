import { latePart } from '#app/late-parts/index.ts';
import { Suspense } from 'react';
import type { AppServices } from '#app/appServices.ts';

/** Comes with the page of a chat. */
const ApprovalDockHost = latePart(
  async () => (await import('./ApprovalDockHost.tsx')).ApprovalDockHost,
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
