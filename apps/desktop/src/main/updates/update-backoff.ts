import { readFileSync } from 'node:fs';
import { isRecord, parseJson } from '@qd/core/json.ts';
import { messageOf } from '@qd/core/messageOf.ts';
import type { Log } from '../log/fileLog.ts';
import { writeJsonFile } from '../stateFile.ts';
import type { FoundUpdate } from './updater.ts';

/** How often in a row the same package could not be had. */
export interface BackoffRecord {
  key: string;
  failures: number;
  /** Epoch milliseconds of the last failure. */
  at: number;
  /** It was downloaded, but the system didn't take it. */
  prepare?: boolean;
}

export interface BackoffStore {
  get: () => BackoffRecord | null;
  set: (record: BackoffRecord | null) => void;
}

const MINUTE_MS = 60_000;
/** After the first failure, the second, and so on. After one more nobody tries again by himself. */
const DOWNLOAD_BACKOFF_MS = [10, 30, 120, 360, 1440].map((minutes) => minutes * MINUTE_MS);
const MAX_KEY_LENGTH = 4096;

/** Names a package: the same version with other files is another one. */
export function updateKey({ version, files, sha512 }: FoundUpdate): string {
  const sums = files.flatMap((file) => file.sha512 || []).toSorted();
  return `${version}|${sums.length > 0 ? sums.join() : (sha512 ?? '')}`;
}

/** Milliseconds until the package may be tried again unasked, perhaps infinitely many. */
export function backoffRemaining(record: BackoffRecord | null, key: string, now: number): number {
  if (!record || record.key !== key || record.failures < 1) return 0;
  const waitMs = DOWNLOAD_BACKOFF_MS[record.failures - 1] ?? Infinity;
  // Such a time comes from a clock that has gone back.
  if (waitMs !== Infinity && record.at > now) return 0;
  return Math.max(0, waitMs - (now - record.at));
}

export function recordFailure(
  record: BackoffRecord | null,
  key: string,
  now: number,
): BackoffRecord {
  return { key, failures: record?.key === key ? record.failures + 1 : 1, at: now };
}

export function memoryBackoffStore(first: BackoffRecord | null = null): BackoffStore {
  let record = first;
  return {
    get: () => record,
    set: (next) => void (record = next),
  };
}

/** Keeps the record over restarts. */
export function createFileBackoffStore(file: string, log: Log): BackoffStore {
  const memory = memoryBackoffStore(readRecord(file));
  return {
    get: memory.get,
    set(record) {
      memory.set(record);
      writeJsonFile(file, record).catch((error: unknown) => {
        log(`[updates] 保存下载退避记录失败：${messageOf(error)}`);
      });
    },
  };
}

function readRecord(file: string): BackoffRecord | null {
  try {
    const stored = parseJson(readFileSync(file, 'utf8'));
    return isBackoffRecord(stored) ? stored : null;
  } catch {
    // There has been no failure yet.
    return null;
  }
}

function isBackoffRecord(value: unknown): value is BackoffRecord {
  if (!isRecord(value)) return false;
  const { key, failures, at, prepare } = value;
  return (
    typeof key === 'string' &&
    key.length <= MAX_KEY_LENGTH &&
    Number.isInteger(failures) &&
    (failures as number) >= 1 &&
    Number.isFinite(at) &&
    (prepare === undefined || typeof prepare === 'boolean')
  );
}
