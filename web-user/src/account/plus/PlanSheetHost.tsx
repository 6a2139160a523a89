import { joinUndos } from '@qd/core/undos.ts';
import { lazy, useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { onAppReset, onUserGone } from '#app/appReset.ts';
import { SheetBoundary } from '#app/SheetBoundary.tsx';
import { useWorkspace } from '#app/workspace/index.ts';
import { clearPlusReturn } from './activation/planReturn.ts';
import { stopExternalWatch } from './checkout/externalWatch.ts';
import { orderKeys } from './order.ts';

const OpenPlanSheet = lazy(() =>
  import('./OpenPlanSheet.tsx').then((module) => ({ default: module.OpenPlanSheet })),
);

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

  return (
    plan.sheet && (
      <SheetBoundary onClose={plan.close}>
        <OpenPlanSheet />
      </SheetBoundary>
    )
  );
}
