import { isRecord } from '@qd/core/json.ts';
import { intentAction, type PlanAction, type PlanIntent } from '#app/workspace/index.ts';

// What the user was doing when the plan was found missing has to survive the way to the payment page
// and back. It lies in the tab's own storage, where anything may have written, so nothing of it is
// taken unread.

/** Where to go on after a payment on another page. */
export interface ReturnTo {
  /** A path of the interface with its query. */
  route: string;
  action?: PlanAction | undefined;
  intent?: PlanIntent | undefined;
}

export const PLUS_RETURN_KEY = 'qd.plus.return';
const PLUS_RETURN_TTL_MS = 24 * 60 * 60_000;
const CLOCK_SLACK_MS = 60_000;
const MAX_REPOS = 50;
const MAX_PROMPT = 20_000;
const REPO = /^[a-z\d][\w-]{0,38}\/(?!\.{1,2}$)[\w.-]{1,100}$/i;

/** What else a schedule's draft may say. Anything that doesn't fit is left out. */
const DRAFT_RULES: Readonly<Record<string, (value: unknown) => boolean>> = {
  project_id: matches(/^[\w-]{1,128}$/),
  repeat: matches(/^(once|daily|weekdays|weekly|interval)$/),
  time: matches(/^([01]\d|2[0-3]):[0-5]\d$/),
  weekday: matches(/^[0-6]$/),
  minutes: (value) => Number.isInteger(value) && Number(value) >= 1 && Number(value) <= 10_080,
  date: matches(/^\d{4}-\d{2}-\d{2}$/),
  notify: matches(/^(all|failed|off)$/),
  session_mode: matches(/^(new_each_run|continue)$/),
};

/** Without a place to return to, an older one is forgotten. */
export function writePlusReturn(returnTo: ReturnTo | undefined, nowMs: number): void {
  try {
    if (!returnTo || !isSafeRoute(returnTo.route)) {
      sessionStorage.removeItem(PLUS_RETURN_KEY);
      return;
    }
    const intent = sanitizeIntent(returnTo.intent);
    const action = returnTo.action ?? (intent && intentAction(intent));
    const record = { route: returnTo.route, ...purposeOf(action, intent), at: nowMs };
    sessionStorage.setItem(PLUS_RETURN_KEY, JSON.stringify(record));
  } catch {
    // Without storage the payment goes on, and the user finds the way back.
  }
}

export function readPlusReturn(nowMs: number): ReturnTo | null {
  let record: unknown;
  try {
    record = JSON.parse(sessionStorage.getItem(PLUS_RETURN_KEY) ?? 'null');
  } catch {
    return null;
  }
  if (!isRecord(record) || !isSafeRoute(record.route) || typeof record.at !== 'number') return null;
  const ageMs = nowMs - record.at;
  if (ageMs > PLUS_RETURN_TTL_MS || ageMs < -CLOCK_SLACK_MS) return null;
  return {
    route: record.route,
    ...purposeOf(readAction(record.action), sanitizeIntent(record.intent)),
  };
}

export function clearPlusReturn(): void {
  writePlusReturn(undefined, 0);
}

function isSafeRoute(value: unknown): value is string {
  return typeof value === 'string' && /^\/(?!\/)[^\\]*$/.test(value);
}

/** What can be taken of an intent; nothing when its main part is missing. */
export function sanitizeIntent(value: unknown): PlanIntent | undefined {
  if (!isRecord(value)) return undefined;
  if (value.kind === 'github.import' && Array.isArray(value.repos)) {
    const names = value.repos.filter((repo) => typeof repo === 'string' && REPO.test(repo));
    const repos = [...new Set(names as string[])].slice(0, MAX_REPOS);
    return repos.length > 0 ? { kind: 'github.import', repos } : undefined;
  }
  const { draft } = value;
  if (value.kind !== 'schedule.create' || !isRecord(draft)) return undefined;
  if (typeof draft.prompt !== 'string') return undefined;
  const fitting = Object.entries(DRAFT_RULES).filter(([name, fits]) => fits(draft[name]));
  return {
    kind: 'schedule.create',
    draft: {
      ...Object.fromEntries(fitting.map(([name]) => [name, draft[name]])),
      prompt: draft.prompt.slice(0, MAX_PROMPT),
    },
  };
}

/** What the page that was opened after the payment is to go on with. */
export function plusResumeAction(routeState: unknown): PlanAction | undefined {
  return isRecord(routeState) ? readAction(routeState.plusResume) : undefined;
}

export function plusResumeIntent<Kind extends PlanIntent['kind']>(
  routeState: unknown,
  kind: Kind,
): Extract<PlanIntent, { kind: Kind }> | undefined {
  const intent = isRecord(routeState) ? sanitizeIntent(routeState.plusIntent) : undefined;
  if (intent?.kind !== kind || intentAction(intent) !== plusResumeAction(routeState)) {
    return undefined;
  }
  return intent as Extract<PlanIntent, { kind: Kind }>;
}

function purposeOf(
  action: PlanAction | undefined,
  intent: PlanIntent | undefined,
): Pick<ReturnTo, 'action' | 'intent'> {
  return {
    ...(action && { action }),
    ...(intent && intentAction(intent) === action && { intent }),
  };
}

function readAction(value: unknown): PlanAction | undefined {
  return value === 'project' || value === 'schedule' ? value : undefined;
}

function matches(pattern: RegExp): (value: unknown) => boolean {
  return (value) => typeof value === 'string' && pattern.test(value);
}
