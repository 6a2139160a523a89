import type { Plan } from '@qd/contracts/billing.ts';
import type { Geo } from '@qd/contracts/workspace.ts';
import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import {
  introPriceOf,
  isGeoSelectable,
  isTestPlanUnavailable,
  pickOnSalePlan,
  testPriceOf,
} from '../offer.ts';
import { isAvailable, listPlanGeos, pickGeo } from '../planGeos.ts';

const NO_GEOS: readonly Geo[] = [];

export interface OfferOptions {
  planId?: string | undefined;
  preferGeo?: string | undefined;
}

/** What the sheet sells: the plan with its prices, and the regions with the chosen one. */
export function useOffer({ planId, preferGeo }: OfferOptions) {
  const { call } = useSettingsEnv();
  const [pick, setPick] = useState('');
  const plans = useAsyncData(() => call('billing.ListPlans', {}), []);
  const plan: Plan | undefined = pickOnSalePlan(plans.data?.plans, planId);
  const isSelectable = plan !== undefined && isGeoSelectable(plan);
  const regions = useAsyncData(
    async () => (isSelectable ? listPlanGeos(call, plan) : undefined),
    [plan?.plan_id, isSelectable],
  );

  const geos = (isSelectable && regions.data?.geos) || NO_GEOS;
  const isPickThere = geos.some((geo) => geo.geo_id === pick && isAvailable(geo));
  const geoId = isPickThere ? pick : pickGeo(geos, preferGeo ?? regions.data?.default_geo);
  const testCents = testPriceOf(plans.data, plan);
  const isTestMissing = isTestPlanUnavailable(plans.data, plan);
  const areRegionsLoading = isSelectable && !regions.data && regions.error === undefined;
  const isLoading = plans.loading || areRegionsLoading;
  const error = plans.error ?? (isSelectable ? regions.error : undefined);

  return {
    plan,
    isSelectable,
    geos,
    geoId,
    setPick,
    /** The region that the user chose is gone, and another one took its place. */
    hasFallenBack: pick !== '' && !isPickThere && geoId !== '',
    areRegionsLoaded: isSelectable && regions.data !== undefined && regions.error === undefined,
    arePlansLoaded: !plans.loading && plans.error === undefined,
    testCents,
    intro: testCents === undefined ? introPriceOf(plan) : undefined,
    isTestMissing,
    isLoading,
    error,
    reloadPlans: plans.reload,
    reloadRegions: regions.reload,
    retry: () => void (plans.error === undefined ? regions.reload() : plans.reload()),
    canOrder:
      plan !== undefined &&
      !isLoading &&
      error === undefined &&
      !isTestMissing &&
      (!isSelectable || geoId !== ''),
  };
}

export type Offer = ReturnType<typeof useOffer>;
