/*
 * Asks the local helper which agents are installed and turns the answer into either an agent that
 * can run tasks or a text that tells why none can. Each helper has one check, whose promise is
 * shared by those who ask while it is fresh. The check also keeps the last good detection and the
 * latest error, so these can be read without asking again. Whatever the helper answers goes
 * through parsing first, which drops the items that don't fit, and the availability is then worked
 * out from the parsed result alone.
 */
import { isRecord } from '@qd/core/json.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { TextPair } from '@qd/core/text.ts';
import { formatPair } from '@qd/core/text.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';

// Which agents are installed on this computer. The program looks for them, which takes a while, so
// that its answer serves everybody for a moment.

export interface HarnessDetection {
  items: readonly DetectedHarness[];
  /** The agent to take where none is asked for. */
  default: string | null;
}

/**
 * Parsing checks only kind, status and version. The optional fields are passed on as they came.
 */
export interface DetectedHarness {
  kind: string;
  /**
   * The added string type lets other statuses through while editors still suggest the four named
   * ones.
   */
  status: 'ok' | 'unsupported' | 'none' | 'old' | (string & {});
  version: string | null;
  /** Whole tasks can run on it. */
  hostable?: boolean;
  minVersion?: string;
  installUrl?: string;
}

/**
 * Counted from when the question was asked, not from when the answer came.
 */
const FRESH_MS = 30_000;
const TIMEOUT_MS = 20_000;

export const harnessDetectionTexts = {
  timedOut: {
    zh: '检测这台电脑上的 Harness 超时',
    en: 'Timed out checking for harnesses on this computer',
  },
  notReady: { zh: '本机运行服务没有就绪', en: 'The local service isn’t ready' },
  checking: {
    zh: '正在检测这台电脑上的 Harness…',
    en: 'Checking for harnesses on this computer…',
  },
  failed: {
    zh: '检测不到这台电脑上的 Harness：{err}',
    en: 'Couldn’t check for harnesses on this computer: {err}',
  },
  notInstalled: { zh: '这台电脑没有安装 {n}', en: '{n} isn’t installed on this computer' },
  noneAvailable: {
    zh: '这台电脑没有可用的 Harness',
    en: 'No harness available on this computer',
  },
  cloudOnly: { zh: '{n} 只能在云主机上运行', en: '{n} runs only on a cloud server' },
  old: { zh: '{n} 版本过旧，需要升级', en: '{n} needs an update' },
} satisfies Record<string, TextPair>;
const texts = harnessDetectionTexts;

/**
 * The state of the latest question to one helper. It is changed in place when the answer comes.
 */
interface Check {
  startedAt: number;
  answer: Promise<HarnessDetection | null>;
  /**
   * Outlives failures: a new check takes it over from the one before.
   */
  lastGood?: HarnessDetection;
  error?: TextPair;
}

/**
 * Held weakly, so that a check can go together with its helper.
 */
const checks = new WeakMap<HelperPort, Check>();

/** Null when it couldn't be found out; `detectionError` then tells why. */
export function detectHarnesses(
  helper: HelperPort,
  { nowMs = performance.now(), force = false } = {},
): Promise<HarnessDetection | null> {
  const known = checks.get(helper);
  // A check still under way is shared too, since startedAt is set when it begins. With force a new
  // one is started in any case.
  if (known && !force && nowMs - known.startedAt < FRESH_MS) return known.answer;

  // ask() runs up to its await before check is assigned, so the lines ahead of that await must not
  // touch check.
  const check: Check = { startedAt: nowMs, answer: ask(), lastGood: known?.lastGood };
  checks.set(helper, check);
  return check.answer;

  async function ask(): Promise<HarnessDetection | null> {
    // Made here so that the catch can tell this very timeout from an error of the request by
    // identity.
    const timeout = new Error('harness.detect');
    try {
      const request = helper.request('harness.detect');
      const answer = await withTimeout(sharedScheduler(), request, TIMEOUT_MS, () => timeout);
      check.lastGood = parseHarnessDetection(answer);
      check.error = undefined;
      return check.lastGood;
    } catch (error) {
      check.error = error === timeout ? texts.timedOut : texts.notReady;
      // The age of this check becomes infinite, so the next call asks again at once. Those who
      // already share the promise still get null.
      check.startedAt = -Infinity;
      return null;
    }
  }
}

export function lastDetection(helper: HelperPort): HarnessDetection | undefined {
  return checks.get(helper)?.lastGood;
}

export function detectionError(helper: HelperPort | undefined): TextPair {
  // Without a helper, a check or an error, the text is that the service isn't ready, so a caller
  // has to know of a failure before showing it.
  return (helper && checks.get(helper)?.error) ?? texts.notReady;
}

export function parseHarnessDetection(answer: unknown): HarnessDetection {
  // An answer that isn't a record is read as an empty one, which gives no items and no default,
  // and not a failure.
  const { items, default: usual } = isRecord(answer) ? answer : {};
  return {
    items: Array.isArray(items) ? items.filter(isDetected) : [],
    default: typeof usual === 'string' ? usual : null,
  };
}

function isDetected(item: unknown): item is DetectedHarness {
  if (!isRecord(item)) return false;
  const { kind, status, version } = item;
  // A version may be null but not left out: { kind: 'codex', status: 'ok' } is dropped.
  const hasVersion = version === null || typeof version === 'string';
  return typeof kind === 'string' && typeof status === 'string' && hasVersion;
}

/** The agent that was asked for, else the usual one, else any that can run tasks. */
function pickHarness(
  { items, default: usual }: HarnessDetection,
  harness: string | undefined,
): DetectedHarness | undefined {
  const wanted = harness ?? usual;
  const item = items.find(({ kind }) => kind === wanted);
  // An agent that was asked for is never swapped for another, even when it is missing. The usual
  // one is returned whatever its status, and the caller then tells what blocks it.
  if (item || harness) return item;
  return items.find(({ status, hostable }) => status === 'ok' && hostable);
}

/**
 * Either why or item is set, never both.
 */
export interface LocalAvailability {
  /** Why no task can run on this computer. */
  why?: TextPair;
  item?: DetectedHarness;
}

/** Whether this computer can run the agent. The detection is unset while it goes on, null after a failure. */
export function localRunAvailability(
  detection: HarnessDetection | null | undefined,
  harness: string | undefined,
  error: TextPair = texts.notReady,
): LocalAvailability {
  // Undefined and null must stay apart here: the first says that the check goes on, the second
  // that it failed.
  if (detection === undefined) return { why: texts.checking };
  if (detection === null) return { why: formatPair(texts.failed, { err: error }) };
  const item = pickHarness(detection, harness);
  const why = harnessBlockText(item, harness);
  return why ? { why } : { item };
}

function harnessBlockText(
  item: DetectedHarness | undefined,
  harness: string | undefined,
): TextPair | undefined {
  // Without an item the name comes from what was asked for. With neither there is no agent to
  // name, so the text speaks of none at all.
  const id = item?.kind ?? harness;
  if (!id) return texts.noneAvailable;
  const n = harnessDisplayName(id);
  if (!item || item.status === 'none') return formatPair(texts.notInstalled, { n });
  // Comes before the test of hostable, so that an old agent that isn't hostable either is said to
  // need an update.
  if (item.status === 'old') return formatPair(texts.old, { n });
  // A missing hostable counts as no.
  if (item.status === 'unsupported' || !item.hostable) return formatPair(texts.cloudOnly, { n });
  return undefined;
}
