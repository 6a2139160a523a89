import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { memo, useCallback, useLayoutEffect, useRef } from 'react';
import { useStore } from '#app/useStore.ts';
import {
  approvalUiStore,
  hostDock,
  isDockHostingAsks,
  markAsks,
  setDockMinimized,
} from '../dockState.ts';
import { isDockKind } from '../askModel.ts';
import { useOpenRequests } from '../useOpenRequests.ts';
import { ApprovalDock } from './ApprovalDock.tsx';

/** The dock of a session's page, as long as a request waits for the user. */
export const ApprovalDockHost = memo(function ApprovalDockHost({
  sessionId,
}: {
  sessionId: string;
}) {
  const takesAsks = useStore(approvalUiStore, isDockHostingAsks(sessionId));
  const isMeant = useCallback(
    (approval: ApprovalPayload) => isDockKind(approval, takesAsks),
    [takesAsks],
  );
  const requests = useOpenRequests(sessionId, isMeant);
  useLayoutEffect(() => hostDock(sessionId), [sessionId]);

  const last = useRef({ requests, takesAsks });
  useLayoutEffect(() => {
    const { requests: known, takesAsks: tookAsks } = last.current;
    last.current = { requests, takesAsks };
    const knownIds = new Set(known.map(({ approval_id }) => approval_id));
    const hasNew = requests.some(({ approval_id }) => !knownIds.has(approval_id));
    if (hasNew && takesAsks === tookAsks) setDockMinimized(sessionId, false);
  }, [sessionId, requests, takesAsks]);

  if (requests.length === 0) return null;
  // Begins anew when the page leaves other kinds of requests to it: nothing in it is news then.
  return <ApprovalDock key={String(takesAsks)} sessionId={sessionId} requests={requests} />;
});

/** Stands in a page whose dock takes questions and permissions too, in place of its timeline. */
export function ApprovalAsksMarker({ sessionId }: { sessionId: string }) {
  useLayoutEffect(() => markAsks(sessionId), [sessionId]);
  return null;
}
