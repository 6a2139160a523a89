import type { Session } from '@qd/contracts/session.ts';

/** The pauses that end when the session goes on with another source. */
const QUOTA_PAUSE_REASONS: ReadonlySet<string> = new Set([
  'quota_exhausted',
  'subscription_inactive',
  'subscription_account_removed',
]);

export function isQuotaPaused({ state, pause_reason = '' }: Session): boolean {
  return state === 'paused' && QUOTA_PAUSE_REASONS.has(pause_reason);
}

/** What happened to the user's own subscription that a session ran on. */
export function pausedSourceKind(session: Session): 'accountRemoved' | 'quota' | undefined {
  const { state, pause_reason, credential_source } = session;
  if (state !== 'paused') return undefined;
  if (pause_reason === 'subscription_account_removed') return 'accountRemoved';
  const isQuota = pause_reason === 'quota_exhausted' && credential_source === 'user_subscription';
  return isQuota ? 'quota' : undefined;
}
