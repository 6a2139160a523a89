import { BRAND } from '@qd/brand/brand.ts';
import type { Plan } from '@qd/contracts/billing.ts';
import type { Geo, ListGeosResponse } from '@qd/contracts/workspace.ts';
import { useSettingsEnv, type SettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';

/** Whom the data on regions is from. Its licence asks for these words in every language. */
export const DBIP_ATTRIBUTION = { text: 'IP Geolocation by DB-IP', href: BRAND.links.regionData };

export interface PlanGeo {
  label?: string;
  /** Two letters. */
  country?: string | undefined;
  loading: boolean;
}

export function geoLabel({ city, name, geo_id }: Geo): string {
  return city || name || geo_id;
}

/** The wished region if it can be had, else the first that can; empty without any. */
export function pickGeo(geos: readonly Geo[], preferredId?: string): string {
  const available = geos.filter(isAvailable);
  return (available.find(({ geo_id }) => geo_id === preferredId) ?? available[0])?.geo_id ?? '';
}

export function isAvailable({ available }: Geo): boolean {
  return available !== false;
}

/** The regions that have servers of the plan's size. */
export function listPlanGeos(
  call: SettingsEnv['call'],
  { os_family, size_tier }: Plan,
): Promise<ListGeosResponse> {
  return call('lifecycle.ListGeos', {
    os_family,
    ...(size_tier && { size_tier }),
  });
}

/** Looks up the name and the country of a region. */
export function usePlanGeos(
  plan: Plan | undefined,
  geoId: string | undefined,
  enabled = true,
): PlanGeo {
  const { call } = useSettingsEnv();
  const asked = enabled && geoId ? plan : undefined;
  const { data, loading } = useAsyncData(
    async () => asked && listPlanGeos(call, asked),
    [Boolean(asked), plan?.plan_id],
    [geoId],
  );
  const geo = asked && data?.geos?.find(({ geo_id }) => geo_id === geoId);
  return {
    ...(geo && { label: geoLabel(geo), country: geo.country_code }),
    // Whoever shows a region has a name of their own for it, too.
    loading: Boolean(asked) && loading && !data,
  };
}

export function useGeoLabel(...asked: Parameters<typeof usePlanGeos>): string | undefined {
  return usePlanGeos(...asked).label;
}
