import type { Session } from '@qd/contracts/session.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { PlanGuideCard, planGuideForSession } from '#account/plan-guide/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useServiceNow } from '#app/useServiceNow.ts';
import { useStore } from '#app/useStore.ts';
import { envStatusBadge, useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, LoadingIndicator, useDelayedFlag } from '#kit/ui/index.ts';
import { isWaitingForServer } from './stateNote.ts';
import './status.css';
import { statusTexts as texts } from './statusTexts.ts';
import { useWakingServer } from './useWakingServer.ts';

/** What loads within this time needs no word about it. */
const LOADING_DELAY_MS = 300;
/** The banner tells for how many minutes the server has been at it. */
const CLOCK_MS = 30_000;

export interface SessionStatusBannersProps {
  session: Session;
  isHistoryLoading: boolean;
}

/** Above the transcript: what keeps the session from going on, or from showing. */
export function SessionStatusBanners({ session, isHistoryLoading }: SessionStatusBannersProps) {
  const t = useT();
  const { env, plan } = useWorkspace();
  const guide = planGuideForSession(session, env, plan.summary !== null);
  const isLoading = !useHasMessages(session.session_id) && isHistoryLoading;
  const showsLoading = useDelayedFlag(isLoading, LOADING_DELAY_MS);
  const isWaiting = isWaitingForServer(session, env);
  useWakingServer(session.state);
  if (!guide && !isWaiting && !showsLoading) return null;

  return (
    <div className="session-status">
      {guide && <PlanGuideCard guide={guide} />}
      {isWaiting && <ServerBanner />}
      {showsLoading && <LoadingIndicator label={t(texts.loading)} />}
    </div>
  );
}

function ServerBanner() {
  const t = useT();
  const { env } = useWorkspace();
  const badge = envStatusBadge(env, useServiceNow(CLOCK_MS));
  return badge && <Banner>{t(texts.waitingForServer, { status: t(badge.text) })}</Banner>;
}

function useHasMessages(sessionId: string): boolean {
  const { stores, outbox } = useAppServices();
  const hasRows = useStore(stores.rows, (state) => selectRows(sessionId)(state).length > 0);
  const hasUnsent = useStore(outbox.store, () => outbox.list(sessionId).length > 0);
  return hasRows || hasUnsent;
}
