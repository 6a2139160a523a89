import { isRecord } from '@qd/core/json.ts';
import type { Partition } from '@qd/shell/partition.ts';

export interface LatencyProbeOptions {
  /** The service's regions, with the address that measures the way to each. */
  listGeos: () => Promise<unknown>;
  fetch: Partition['fetch'];
  /** Where the service itself is. Its own addresses needn't be encrypted: a local one has no way to be. */
  serviceOrigin?: string;
  /** Milliseconds, for measuring spans. */
  now?: () => number;
}

/**
 * How many milliseconds a region's probe address is away; null when it can't be measured now. Fails
 * for an address that the service doesn't offer.
 */
export type LatencyProbe = (url: string) => Promise<number | null>;

const PROBE_TIMEOUT_MS = 3000;
const PROBE_ROUNDS = 4;
const MAX_INFLIGHT = 16;
const MAX_ADDRESS_BYTES = 512;

export function createLatencyProbe(options: LatencyProbeOptions): LatencyProbe {
  const { fetch, serviceOrigin, now = () => performance.now() } = options;
  const probeAddress = createAddressCheck(serviceOrigin);
  const isOffered = createOffer({ listGeos: options.listGeos, probeAddress, now });
  let inflight = 0;

  /** Until the headers arrive, in milliseconds. */
  async function measure(address: string): Promise<number> {
    const startMs = now();
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    const response = await fetch(address, { redirect: 'manual', signal });
    const elapsedMs = now() - startMs;
    await response.body?.cancel();
    if (!response.ok || elapsedMs > PROBE_TIMEOUT_MS) throw new Error('The probe failed.');
    return elapsedMs;
  }

  async function measureOften(address: string): Promise<number> {
    const spans: number[] = [];
    for (let round = 0; round < PROBE_ROUNDS; round += 1) spans.push(await measure(address));
    // The first one also opens the connection.
    const sorted = spans.slice(1).toSorted((a, b) => a - b);
    return Math.round(sorted[Math.floor(sorted.length / 2)]!);
  }

  return async (url) => {
    const address = probeAddress(url);
    if (address === null) throw new Error('INVALID_ARGUMENT: probe url');
    const isKnown = await isOffered(address).catch(() => null);
    if (isKnown === null) return null;
    if (!isKnown) throw new Error('INVALID_ARGUMENT: probe url not offered by the kelvane');
    if (inflight >= MAX_INFLIGHT) return null;

    inflight += 1;
    try {
      return await measureOften(address);
    } catch {
      return null;
    } finally {
      inflight -= 1;
    }
  };
}

const ALLOW_TTL_MS = 60_000;
/** A list this young isn't fetched again for an address that it lacks. */
const REFETCH_MIN_MS = 5000;
const GEOS_BACKOFF_MS = [5000, 10_000, 30_000, 60_000];

interface OfferOptions {
  listGeos: () => Promise<unknown>;
  probeAddress: (value: unknown) => string | null;
  now: () => number;
}

/** Whether the service offers an address. Fails while its list can't be had. */
function createOffer({ listGeos, probeAddress, now }: OfferOptions) {
  let addresses = new Set<string>();
  let fetchedMs = -Infinity;
  let fetching: Promise<void> | null = null;
  let failures = 0;
  let retryMs = -Infinity;

  async function refresh(): Promise<void> {
    try {
      addresses = new Set(probeUrlsIn(await listGeos()).flatMap((url) => probeAddress(url) ?? []));
      fetchedMs = now();
      failures = 0;
      retryMs = -Infinity;
    } catch (error) {
      retryMs = now() + (GEOS_BACKOFF_MS[failures] ?? GEOS_BACKOFF_MS.at(-1)!);
      failures += 1;
      throw error;
    }
  }

  return async (address: string): Promise<boolean> => {
    const ageMs = now() - fetchedMs;
    if (ageMs < ALLOW_TTL_MS && addresses.has(address)) return true;
    if (ageMs < REFETCH_MIN_MS) return false;
    if (!fetching && now() < retryMs) throw new Error('The list of regions failed just now.');
    fetching ??= refresh().finally(() => {
      fetching = null;
    });
    await fetching;
    return addresses.has(address);
  };
}

function probeUrlsIn(answer: unknown): unknown[] {
  const geos = isRecord(answer) && Array.isArray(answer.geos) ? answer.geos : [];
  return geos.map((geo) => (isRecord(geo) ? geo.probe_url : undefined));
}

/** The address in its normal form; null unless it is a plain one over https, or of the service itself. */
function createAddressCheck(serviceOrigin: string | undefined) {
  return (value: unknown): string | null => {
    if (typeof value !== 'string' || Buffer.byteLength(value) > MAX_ADDRESS_BYTES) return null;
    const url = URL.parse(value);
    if (!url || url.username !== '' || url.password !== '') return null;
    return url.protocol === 'https:' || url.origin === serviceOrigin ? url.href : null;
  };
}
