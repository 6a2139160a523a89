import type { Session } from '@qd/contracts/session.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { COMPUTER_HREF, TOPUP_HREF } from '#app/pageLinks.ts';
import { planGuideTexts as texts } from './planGuideTexts.ts';

/** Why the plan doesn't allow something, and the one thing that the user can do. */
export interface PlanGuide {
  title: string | TextPair;
  text: string | TextPair;
  action?: PlanGuideAction;
}

export type PlanGuideAction =
  | { label: TextPair; href: string }
  /** Leads to the sheet that offers Plus. */
  | { label: TextPair; plus: true };

/** Where a plan is looked at and renewed. */
const PLAN_RENEW_HREF = COMPUTER_HREF;

/** By the reasons that the service gives. */
const PLAN_GUIDES = {
  no_subscription: {
    title: texts.noPlusTitle,
    text: texts.noPlusText,
    action: { label: texts.upgrade, plus: true },
  },
  expired: {
    title: texts.expiredTitle,
    text: texts.expiredText,
    action: { label: texts.renew, href: PLAN_RENEW_HREF },
  },
  retained: {
    title: texts.retainedTitle,
    text: texts.retainedText,
    action: { label: texts.renewResume, href: PLAN_RENEW_HREF },
  },
  region_mismatch: {
    title: texts.regionTitle,
    text: texts.regionText,
    action: { label: texts.viewPlan, href: PLAN_RENEW_HREF },
  },
  quota_exhausted: {
    title: texts.quotaTitle,
    text: texts.quotaText,
    action: { label: texts.topUp, href: TOPUP_HREF },
  },
} satisfies Record<string, PlanGuide>;

/** The same for a workspace with a Plus plan, present or past. */
const PLUS_GUIDES = {
  expired: {
    title: texts.plusExpiredTitle,
    text: texts.plusExpiredText,
    action: { label: texts.resubscribe, plus: true },
  },
  retained: {
    title: texts.plusExpiredTitle,
    text: texts.plusRetainedText,
    action: { label: texts.resubscribe, plus: true },
  },
  quota_exhausted: { title: texts.plusQuotaTitle, text: texts.plusQuotaText },
} satisfies Record<string, PlanGuide>;

/** The guide for a call that the service refused for want of a plan. Null for any other failure. */
export function planGuideForError(error: unknown): PlanGuide | null {
  const reason = refusalReason(error);
  if (isApiErrorCode(error, 'PLAN_REQUIRED')) {
    return reason === 'expired' || reason === 'retained'
      ? PLUS_GUIDES[reason]
      : PLAN_GUIDES.no_subscription;
  }
  if (!isApiErrorCode(error, 'ENTITLEMENT_REQUIRED')) return null;
  return lookUp<PlanGuide>(PLAN_GUIDES, reason) ?? PLAN_GUIDES.no_subscription;
}

/** The guide for a session that stands still for want of a plan. */
export function planGuideForSession(
  {
    state,
    suspend_reason,
    pause_reason,
    credential_source,
  }: Pick<Session, 'state' | 'suspend_reason' | 'pause_reason' | 'credential_source'>,
  env: Environment | null,
  /** The workspace has a Plus plan, whatever its state. */
  plus = false,
): PlanGuide | null {
  const guides = plus ? PLUS_GUIDES : PLAN_GUIDES;
  if (state === 'suspended' && suspend_reason === 'expired_stop') {
    // The server is on its way back, and the session with it.
    return env?.pending_operation ? null : guides.retained;
  }
  if (state !== 'paused') return null;
  if (pause_reason === 'subscription_inactive') return guides.expired;
  const isOwnLimit = credential_source === 'user_subscription';
  return pause_reason === 'quota_exhausted' && !isOwnLimit ? guides.quota_exhausted : null;
}

/** Whether the service refused a call because the user has never had a plan. */
export function isPlanRequiredNoSubscription(error: unknown): boolean {
  if (isApiErrorCode(error, 'PLAN_REQUIRED')) return true;
  const reason = refusalReason(error);
  return isApiErrorCode(error, 'ENTITLEMENT_REQUIRED') && (!reason || reason === 'no_subscription');
}
