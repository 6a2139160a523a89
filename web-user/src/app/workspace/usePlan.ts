/*
 * Holds what is known of the workspace's plan, the state of the sheet that offers it, and the one
 * action that waits for it. Opening the sheet stores the action; once the plan is loaded, no
 * longer gated and the sheet closed, the action is handed to `onResume`. Until then the
 * subscription is loaded again by polling, on window focus and after refused calls.
 */
import type { PlusSummary } from '@qd/contracts/billing.ts';
import { isRetryable, type ApiClient } from '@qd/core/api/client.ts';
import type { PlanRequiredEvent } from '@qd/core/api/planGate.ts';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useAsyncData } from '../useAsyncData.ts';
import type { Signal } from '../services/signal.ts';
import { useInterval, useLatest } from '#kit/ui/index.ts';
import {
  isPlanGated,
  isUnpaid,
  planSheetInfo,
  type PlanSheetInfo,
  type PlanState,
} from './plan.ts';
import { createWaitingPlace, type WaitingAction } from './waitingAction.ts';

const PLAN_POLL_MS = 5000;

export interface PlanOptions {
  call: ApiClient['call'];
  workspaceId: string;
  /** Calls that the service refused for want of the plan. */
  planRequired?: Pick<Signal<PlanRequiredEvent>, 'subscribe'>;
  /** Takes over what waited for the plan. */
  onResume: (action: WaitingAction) => void;
}

export function usePlan({ call, workspaceId, planRequired, onResume }: PlanOptions): PlanState {
  const { data, error, loading, reload } = useAsyncData(
    () => call('billing.GetSubscription', { workspace_id: workspaceId }),
    [call, workspaceId],
  );
  const summary = useSummary(data?.plus);
  const loaded = data !== undefined;
  const gated = isPlanGated(summary);
  const unpaid = data !== undefined && isUnpaid(data);

  const [info, setInfo] = useState<PlanSheetInfo | null>(null);
  const [sheet, setSheet] = useState(false);
  // Whoever was refused learns of it right after the sheet was opened, before it is drawn.
  const isSheetOpen = useRef(false);
  const showSheet = useCallback((isOpen: boolean) => {
    isSheetOpen.current = isOpen;
    setSheet(isOpen);
  }, []);
  const [waiting] = useState(createWaitingPlace);

  const open = useCallback<PlanState['open']>(
    ({ resume: run, onGivenUp, ...options } = {}) => {
      // Opening without `resume` empties the place. Either way, an action that waited before is
      // told that it was given up.
      waiting.put(run && { run, onGivenUp });
      setInfo(planSheetInfo(options));
      showSheet(true);
    },
    [waiting, showSheet],
  );
  const close = useCallback(() => showSheet(false), [showSheet]);
  const dropResume = useCallback(() => waiting.put(undefined), [waiting]);
  const attach = useCallback<PlanState['attach']>((purpose) => {
    if (!isSheetOpen.current) return;
    // Only the reason and plan id of the open sheet are kept; an earlier action and intent give
    // way to the new purpose, even where that leaves them out.
    setInfo((held) => planSheetInfo({ reason: held?.reason, planId: held?.planId, ...purpose }));
  }, []);

  // A payment is made on another page, or in another window.
  const mayChange = gated || unpaid;
  const isUnanswered = !loaded && isRetryable(error);
  // Polls only between loads: after a failure worth retrying while nothing is loaded yet, or while
  // the sheet is open and a payment could change the answer.
  useInterval(
    () => void reload(),
    PLAN_POLL_MS,
    !loading && (isUnanswered || (mayChange && sheet)),
  );
  useEffect(() => {
    if (!mayChange) return undefined;
    const reloadNow = () => void reload();
    window.addEventListener('focus', reloadNow);
    return () => window.removeEventListener('focus', reloadNow);
  }, [mayChange, reload]);

  useEffect(
    () =>
      planRequired?.subscribe(({ reason, planId }) => {
        // An open sheet offers the plan already, and knows what waits for it.
        if (!isSheetOpen.current) open({ reason, planId });
        void reload();
      }),
    [planRequired, open, reload],
  );

  const latestOnResume = useLatest(onResume);
  // Closing the sheet while still gated leaves the action in its place, so a later reload that
  // finds the plan can still release it. `take` empties the place, so the action is handed over
  // once.
  useEffect(() => {
    if (!loaded || gated || sheet) return;
    const action = waiting.take();
    if (action) latestOnResume.current(action);
  }, [loaded, gated, sheet, waiting, latestOnResume]);

  return useMemo(
    () => ({
      summary,
      gated,
      unpaid,
      loaded,
      sheet,
      info,
      open,
      close,
      attach,
      dropResume,
      reload,
    }),
    [summary, gated, unpaid, loaded, sheet, info, open, close, attach, dropResume, reload],
  );
}

/** The same object until one of its fields changes. */
function useSummary(plus: PlusSummary | null | undefined): PlusSummary | null {
  // Taken apart into single fields because a reload may bring a new object with the same values,
  // which would otherwise rebuild the whole plan state.
  const { state, runnable, plan_id } = plus ?? {};
  return useMemo(
    () => (state === undefined ? null : { state, runnable, plan_id }),
    [state, runnable, plan_id],
  );
}
