import type { Session } from '@qd/contracts/session.ts';
import type { AppServices } from '#app/appServices.ts';
import { ApprovalDockHost } from './ApprovalDockHost.tsx';

/** Puts the dock above the composers of sessions. Returns the undo. */
export function registerApprovalIntervention({
  slots,
}: Pick<AppServices['registries'], 'slots'>): () => void {
  return slots.register({
    id: 'approvals.intervention',
    slot: 'composer.intervention',
    render(props) {
      const { session_id: sessionId } = (props as { session: Session }).session;
      return <ApprovalDockHost key={sessionId} sessionId={sessionId} />;
    },
  });
}
