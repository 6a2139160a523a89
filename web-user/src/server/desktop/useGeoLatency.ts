/*
 * Finds the probe address of a region in the list of regions and hands it to the cached latency
 * measurement.
 */
import { useCachedLatency } from '#account/plus/checkout/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { cachedListGeos } from '#kit/regions/index.ts';

/** Milliseconds to a region of cloud servers; null while that isn't known. */
export function useGeoLatency(geoId: string | undefined, enabled: boolean): number | null {
  const { call } = useServices();
  const { probeLatency } = usePlatform();
  // Being switched off and having no region look the same from here on: no list is asked for.
  const asked = enabled ? geoId : undefined;
  const { data: url } = useAsyncData(async () => {
    if (!asked) return undefined;
    const list = await cachedListGeos(() => call('lifecycle.ListGeos', {}));
    // A region missing from the list gives no address.
    return list?.geos.find(({ geo_id }) => geo_id === asked)?.probe_url;
  }, [call, asked]);
  return useCachedLatency(url, probeLatency, asked !== undefined);
}
