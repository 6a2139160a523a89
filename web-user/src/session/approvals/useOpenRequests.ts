import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { selectPendingApprovals } from '@qd/core/stores/approvals.ts';
import { useEffect, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { selectSessionAnswers, sessionAnswers } from '#app/sessionMemory.ts';
import { useStore } from '#app/useStore.ts';
import { approvalRevealAt, earliestAfter, useClock } from './revealDelay.ts';

/**
 * The requests of a session that wait for the user, in the order in which they were asked. The list
 * stays the same until one comes or goes: events of the session arrive all the time.
 */
export function useOpenRequests(
  sessionId: string,
  isMeant: (approval: ApprovalPayload) => boolean,
): readonly ApprovalPayload[] {
  const app = useAppServices();
  const { approvals } = app.stores;
  const pending = useStore(approvals, selectPendingApprovals(sessionId));
  const answers = useStore(sessionAnswers(app.stores), selectSessionAnswers(sessionId));
  const { nowMs, wakeAt } = useClock();

  const open = useMemo(() => {
    const { byId } = approvals.getState();
    return pending.flatMap((id) => {
      const approval = lookUp(byId, id)?.approval;
      const status = answers.get(id)?.status;
      const isOver = status === 'done' || status === 'conflict';
      if (!approval || isOver || !isMeant(approval)) return [];
      return { id, revealAt: approvalRevealAt(app, sessionId, approval) };
    });
  }, [app, approvals, sessionId, pending, answers, isMeant]);

  const next = earliestAfter(
    nowMs,
    open.map(({ revealAt }) => revealAt),
  );
  useEffect(() => wakeAt(next), [wakeAt, next]);

  const shownIds = JSON.stringify(
    open.flatMap(({ id, revealAt }) => (revealAt <= nowMs ? id : [])),
  );
  return useMemo(() => {
    const { byId } = approvals.getState();
    return (JSON.parse(shownIds) as string[]).flatMap((id) => lookUp(byId, id)?.approval ?? []);
  }, [approvals, shownIds]);
}
