import { joinUndos } from '@qd/core/undos.ts';
import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { onAppReset, onUserGone } from '#app/appReset.ts';
import { latePart, MissingSheet } from '#app/late-parts/index.ts';
import { SheetBoundary } from '#app/SheetBoundary.tsx';
import { useInterval } from '#kit/ui/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { clearPlusReturn } from './activation/planReturn.ts';
import { stopExternalWatch } from './checkout/externalWatch.ts';
import { orderKeys } from './order.ts';

const OpenPlanSheet = latePart(
  async () => (await import('./OpenPlanSheet.tsx')).OpenPlanSheet,
  (missing) => <MissingSheet {...missing} onClose={useWorkspace().plan.close} />,
);

const LATE_PAYMENT_POLL_MS = 15_000;

/** Offers the plan wherever it was found missing. */
export function PlanSheetHost() {
  const app = useAppServices();
  const { plan } = useWorkspace();

  // Whoever signs in next in this window has another order, and came from nowhere.
  useEffect(() => {
    function forget(): void {
      clearPlusReturn();
      orderKeys.clear();
      stopExternalWatch();
    }
    return joinUndos([onAppReset(app, forget), onUserGone(app, forget)]);
  }, [app]);

  // The user may pay in another tab, or after giving up on the payment here.
  useInterval(
    () => (orderKeys.isPayable() ? plan.reload() : undefined),
    LATE_PAYMENT_POLL_MS,
    plan.gated && !plan.sheet,
  );

  return (
    plan.sheet && (
      <SheetBoundary onClose={plan.close}>
        <OpenPlanSheet />
      </SheetBoundary>
    )
  );
}
