import type { Session } from '@qd/contracts/session.ts';
import { isPausedOffline } from '#app/sessions/index.ts';
import type { HelperOutage } from './watchHelperOutage.ts';
import { isLinkDown } from './recovery.ts';
import type { LinkHistory } from './watchLink.ts';

/** What there is to tell of a session's link to this computer. */
export type ConnectionCard =
  | { kind: 'crashed' | 'restarting' | 'needsFolder' }
  | { kind: 'resumed'; awayMs: number }
  | { kind: 'disconnected'; reason: string | null; meta: 'continues' | 'worked' | 'reason' };

export interface ConnectionFacts extends LinkHistory {
  session: Session;
  outage: HelperOutage;
  /** Unset until it has been looked for. */
  needsFolder: boolean | undefined;
  /** The session's tools work on this computer. */
  isHere: boolean;
  /** The user has just asked for something here. */
  isBusy: boolean;
}

/** These don't mend themselves, so there is nothing to wait for. */
const TOLD_AT_ONCE: readonly (string | null)[] = [
  'exec_disabled',
  'outside_scope',
  'need_subscription',
  'signed_out',
  'revoked',
];

export function chooseCard(facts: ConnectionFacts): ConnectionCard | undefined {
  const { session, link, isDownLong, awayMs, outage, needsFolder, isHere, isBusy } = facts;
  const isPaused = isPausedOffline(session);
  // A program that has ended may not tell of its links any more.
  if (outage && (link || (isHere && isPaused))) {
    return { kind: outage === 'crashed' ? 'crashed' : 'restarting' };
  }
  if (needsFolder) return { kind: 'needsFolder' };
  if (!isBusy && awayMs !== undefined && link?.state === 'connected') {
    return { kind: 'resumed', awayMs };
  }

  const reason = link?.reason ?? null;
  const isAtOnce = TOLD_AT_ONCE.includes(reason);
  const isDisconnected =
    isLinkDown(link) && (link?.state === 'stopped' || isAtOnce || isPaused || isDownLong);
  const isAwaited = link === null && isPaused && needsFolder === false && isHere;
  if (!isBusy && !isDisconnected && !isAwaited) return undefined;
  const knownMeta = isPaused && !isAtOnce ? 'worked' : 'reason';
  const meta = isDisconnected ? knownMeta : 'continues';
  return { kind: 'disconnected', reason, meta };
}
