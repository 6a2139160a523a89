import type { ErrorCode } from '@qd/contracts/common.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import {
  isPlanRequiredNoSubscription,
  planGuideForError,
  planGuideForSession,
  type PlanGuide,
} from './planGuides.ts';

const refusal = (code: ErrorCode, reason?: unknown) =>
  toApiError(402, { code, details: { reason } });

/** What the user reads: the title, and the action if there is one. */
const shown = (guide: PlanGuide | null) =>
  guide && [guide.title, guide.action?.label].map((pair) => pair && (pair as { en: string }).en);

const upgrade = ['You’re not on Plus yet', 'Upgrade'];

describe('planGuideForError', () => {
  it.each([
    { code: 'ENTITLEMENT_REQUIRED', reason: undefined, guide: upgrade, isNew: true },
    { code: 'ENTITLEMENT_REQUIRED', reason: 'no_subscription', guide: upgrade, isNew: true },
    { code: 'ENTITLEMENT_REQUIRED', reason: 'constructor', guide: upgrade, isNew: false },
    { code: 'ENTITLEMENT_REQUIRED', reason: 'expired', guide: ['Your plan has expired', 'Renew'] },
    {
      code: 'ENTITLEMENT_REQUIRED',
      reason: 'quota_exhausted',
      guide: ['Usage limit reached', 'Top up'],
    },
    {
      code: 'PLAN_REQUIRED',
      reason: 'expired',
      guide: ['Your Plus subscription has ended', 'Resubscribe'],
      isNew: true,
    },
    { code: 'PLAN_REQUIRED', reason: 'quota_exhausted', guide: upgrade, isNew: true },
    { code: 'FORBIDDEN', reason: 'expired', guide: null },
  ] as const)('$code for $reason: $guide', ({ code, reason, guide, ...rest }) => {
    const error = refusal(code, reason);
    expect(shown(planGuideForError(error))).toEqual(guide);
    expect(isPlanRequiredNoSubscription(error)).toBe('isNew' in rest && rest.isNew);
  });

  it('has nothing to say of a lost connection', () => {
    expect(planGuideForError(new NetworkError())).toBeNull();
  });
});

describe('planGuideForSession', () => {
  const stopped: Partial<Session> = { state: 'suspended', suspend_reason: 'expired_stop' };
  const inactive: Partial<Session> = { state: 'paused', pause_reason: 'subscription_inactive' };
  const spent: Partial<Session> = { state: 'paused', pause_reason: 'quota_exhausted' };
  const resuming: Environment = { state: 'retained', pending_operation: { kind: 'resume' } };

  it.each([
    { session: stopped, guide: ['Cloud server stopped, data kept', 'Renew to resume'] },
    { session: stopped, env: resuming, guide: null },
    { session: stopped, plus: true, guide: ['Your Plus subscription has ended', 'Resubscribe'] },
    { session: inactive, guide: ['Your plan has expired', 'Renew'] },
    { session: spent, guide: ['Usage limit reached', 'Top up'] },
    { session: spent, plus: true, guide: ['Model usage limit reached', undefined] },
    { session: { ...spent, credential_source: 'user_subscription' }, guide: null },
    { session: { ...spent, state: 'running' as const }, guide: null },
  ])('$session, Plus $plus: $guide', ({ session, env = null, plus, guide }) => {
    expect(shown(planGuideForSession(fakeSession(session), env, plus))).toEqual(guide);
  });
});
