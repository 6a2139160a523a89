import type { Geo } from '@qd/contracts/workspace.ts';
import { useEffect, useState } from 'react';
import { useInterval, useLatest } from '#kit/ui/index.ts';
import { isAvailable } from '../planGeos.ts';

/** Milliseconds to an address; null when it can't be measured. */
export type Probe = (url: string) => Promise<number | null>;

const PROBE_TIMEOUT_MS = 3_000;
/** The first request opens the connection and doesn't count. */
const PROBE_COUNT = 4;
const LATENCY_CACHE_MS = 60_000;

const pageClock = (): number => performance.now();

/** How long one answer takes. Fails without a good one in time. */
async function probeOnce(
  url: string,
  request: typeof fetch = fetch,
  now = pageClock,
): Promise<number> {
  const startMs = now();
  const answer = await request(url, {
    mode: 'cors',
    credentials: 'omit',
    redirect: 'error',
    cache: 'no-store',
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
  });
  const elapsedMs = now() - startMs;
  if (!answer.ok || elapsedMs > PROBE_TIMEOUT_MS) throw new Error(`probe: ${answer.status}`);
  return elapsedMs;
}

export async function measureLatency(
  url: string,
  request: typeof fetch = fetch,
  now = pageClock,
): Promise<number | null> {
  try {
    const times: number[] = [];
    for (let count = 0; count < PROBE_COUNT; count += 1) {
      times.push(await probeOnce(url, request, now));
    }
    const [, middle = 0] = times.slice(1).toSorted((a, b) => a - b);
    return Math.round(middle);
  } catch {
    // A region that can't be measured shows nothing, and can be chosen all the same.
    return null;
  }
}

export function latencyBars(ms: number): 1 | 2 | 3 {
  if (ms < 100) return 3;
  return ms < 200 ? 2 : 1;
}

/** Measures all regions that can be had, once as long as they stay the same. */
export function useGeoLatencies(
  geos: readonly Geo[],
  probe: Probe = measureLatency,
): ReadonlyMap<string, number> {
  const [latencies, setLatencies] = useState<ReadonlyMap<string, number>>(new Map());
  const latestProbe = useLatest(probe);
  const targets = JSON.stringify(
    geos.flatMap((geo) => (isAvailable(geo) && geo.probe_url ? [[geo.geo_id, geo.probe_url]] : [])),
  );

  useEffect(() => {
    let isCurrent = true;
    for (const [geoId, url] of JSON.parse(targets) as [string, string][]) {
      void latestProbe.current(url).then((ms) => {
        if (!isCurrent || ms === null) return;
        setLatencies((known) => new Map(known).set(geoId, ms));
      });
    }
    return () => {
      isCurrent = false;
    };
  }, [targets, latestProbe]);

  return latencies;
}

interface CachedLatency {
  startMs: number;
  result: number | null;
  running?: Promise<number | null> | undefined;
}

const cache = new Map<string, CachedLatency>();

/** As the probe, at most once a minute for an address, however many ask. */
export async function probeLatencyCached(
  url: string,
  probe: Probe = measureLatency,
  now = pageClock,
): Promise<number | null> {
  const known = cache.get(url);
  if (known?.running) return known.running;
  const startMs = now();
  if (known && startMs - known.startMs < LATENCY_CACHE_MS) return known.result;

  const running = probe(url)
    .catch(() => null)
    .then((result) => {
      cache.set(url, { startMs, result });
      return result;
    });
  cache.set(url, { startMs: known?.startMs ?? startMs, result: known?.result ?? null, running });
  return running;
}

/** The latency to an address, measured again each minute. */
export function useCachedLatency(
  url: string | undefined,
  probe?: Probe,
  enabled = true,
): number | null {
  const [latest, setLatest] = useState<{ url: string; ms: number | null }>();
  const latestProbe = useLatest(probe);
  const asked = enabled ? url : undefined;
  const latestUrl = useLatest(asked);

  function measure(): void {
    if (!asked) return;
    void probeLatencyCached(asked, latestProbe.current).then((ms) => {
      if (latestUrl.current === asked) setLatest({ url: asked, ms });
    });
  }
  const latestMeasure = useLatest(measure);
  useEffect(() => latestMeasure.current(), [asked, latestMeasure]);
  useInterval(measure, LATENCY_CACHE_MS, asked !== undefined);

  return asked && latest?.url === asked ? latest.ms : null;
}
