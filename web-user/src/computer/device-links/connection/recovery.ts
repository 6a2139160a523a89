import type { Session } from '@qd/contracts/session.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { isPausedOffline } from '#app/sessions/index.ts';
import type { LocalExecView } from '../execViews.ts';

// How a session gets over a break of its link to this computer.

export type Link = Pick<LocalExecView, 'state' | 'reason'>;

export interface LinkMemory {
  /** When the link went down. */
  downAtMs?: number;
  /** The session was paused for it, after the user's message with this key. */
  paused?: { userKey: string | undefined };
  /** How long it was away, after a recovery in which the agent went on by itself. */
  awayMs?: number;
}

export interface LinkFacts {
  session: Session;
  /** Null when there is no link, unset until that is known. */
  link: Link | null | undefined;
  /** The key of the user's last message. */
  userKey: string | undefined;
  nowMs: number;
}

/** Reasons by which the user knows: the link was moved or ended. */
const HIDDEN_REASONS: readonly (string | null)[] = [
  'exec_site_changed',
  'session_gone',
  'replaced',
];

export function isLinkDown(link: Link | null | undefined): boolean {
  if (!link || HIDDEN_REASONS.includes(link.reason)) return false;
  return link.state === 'offline' || link.state === 'stopped';
}

/** What is remembered after a change; the same record when nothing is new. */
export function followLink(memory: LinkMemory, facts: LinkFacts): LinkMemory {
  const { session, link, userKey, nowMs } = facts;
  const isPaused = isPausedOffline(session);
  let next = memory;
  if (isLinkDown(link)) next = { downAtMs: nowMs, ...next };
  if (isPaused && !next.paused) next = { ...next, paused: { userKey }, awayMs: undefined };

  const { downAtMs, paused } = next;
  if (link?.state !== 'connected' || downAtMs === undefined || isPaused) {
    return isSame(memory, next) ? memory : next;
  }
  const hasGoneOn =
    session.state === 'running' &&
    session.auto_resume_on_reconnect !== false &&
    paused?.userKey === userKey;
  return paused && hasGoneOn ? { awayMs: nowMs - downAtMs } : {};
}

function isSame(a: LinkMemory, b: LinkMemory): boolean {
  return a.downAtMs === b.downAtMs && a.paused === b.paused && a.awayMs === b.awayMs;
}

export function lastUserKey(rows: readonly TimelineRow[]): string | undefined {
  return rows.findLast(({ kind }) => kind === 'user')?.key;
}

/** How long the agent had worked when its last turn ended. */
export function pausedSeconds(rows: readonly TimelineRow[]): number | undefined {
  const head = rows.findLast((row) => row.kind === 'runHead');
  if (!head?.end) return undefined;
  const { startedAt, endedAt } = head;
  const ms = head.durationMs ?? Date.parse(endedAt ?? '') - Date.parse(startedAt ?? '');
  return Number.isFinite(ms) && ms >= 0 ? Math.round(ms / 1_000) : undefined;
}
