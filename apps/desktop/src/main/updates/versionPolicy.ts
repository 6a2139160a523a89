import { isRecord } from '@qd/core/json.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { Partition } from '@qd/shell/partition.ts';
import type { Log } from '../log/fileLog.ts';
import { isRecent } from '../recent.ts';
import { timers } from '../timers.ts';
import { compareVersions } from './version.ts';

/** What the service says of the versions of this app. */
export interface VersionPolicy {
  /** The oldest that it still accepts. */
  min_version?: string;
}

/** The service refused to say. */
export class VersionPolicyHttpError extends Error {
  override name = 'VersionPolicyHttpError';
  readonly status: number;

  constructor(status: number) {
    super(`HTTP ${status}`);
    this.status = status;
  }
}

const FETCH_TIMEOUT_MS = 10_000;
const MAX_LENGTH = 65_536;
const MAX_VERSION_LENGTH = 64;

/** Null: the service sets no policy for desktop apps. */
export async function fetchVersionPolicy(
  apiBase: string,
  fetch: Partition['fetch'],
  token?: string,
): Promise<VersionPolicy | null> {
  const response = await fetch(`${apiBase.replace(/\/$/, '')}/v1/client-versions`, {
    headers: { accept: 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    redirect: 'error',
    signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
  });
  if (!response.ok) throw new VersionPolicyHttpError(response.status);
  const text = await response.text();
  if (text.length > MAX_LENGTH) throw new Error('版本策略响应过大');

  const body: unknown = JSON.parse(text);
  const clients = isRecord(body) && Array.isArray(body.clients) ? body.clients : [];
  const own = clients.filter(isRecord).find(({ client }) => client === 'desktop');
  if (!own) return null;
  const { min_version } = own;
  const isVersion = typeof min_version === 'string' && min_version.length <= MAX_VERSION_LENGTH;
  return isVersion ? { min_version } : {};
}

/** The version that the running one must reach. Null: it is new enough, or nobody can tell. */
export function requiredVersion(running: string, policy: VersionPolicy | null): string | null {
  const minimum = policy?.min_version;
  if (!minimum) return null;
  const difference = compareVersions(running, minimum);
  return difference !== undefined && difference < 0 ? minimum : null;
}

export interface MinimumVersionOptions {
  currentVersion: string;
  versionPolicy: () => Promise<VersionPolicy | null>;
  now: () => number;
  log: Log;
}

export interface MinimumVersion {
  /** Null: the running version will do. */
  get: () => string | null;
  /** Never fails: without an answer the last one holds. `isForced`: even if that is recent. */
  refresh: (isForced: boolean) => Promise<void>;
}

const POLICY_TIMEOUT_MS = 15_000;
const POLICY_TTL_MS = 1_800_000;

export function createMinimumVersion(options: MinimumVersionOptions): MinimumVersion {
  const { currentVersion, versionPolicy, now, log } = options;
  let minimum: string | null = null;
  let fetchedAt = -Infinity;

  return {
    get: () => minimum,
    async refresh(isForced) {
      if (!isForced && isRecent(fetchedAt, POLICY_TTL_MS, now())) return;
      try {
        const tooLate = () => new Error('超时');
        const policy = await withTimeout(timers, versionPolicy(), POLICY_TIMEOUT_MS, tooLate);
        minimum = requiredVersion(currentVersion, policy);
        fetchedAt = now();
      } catch (error) {
        log(`[updates] 读版本策略失败：${messageOf(error)}`);
      }
    },
  };
}
