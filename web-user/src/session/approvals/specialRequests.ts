import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { ApprovalActor } from '@qd/core/domain/notices/approvalRecord.ts';
import type { LocalAnswer } from '@qd/core/domain/fold/timelineItem.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import { approvalCardTexts as texts } from './cardTexts.ts';

// What requests for a secret and for a sensitive place say, open and finished.

export function secretPromptText({ secret_request }: ApprovalPayload, t: Translate): string {
  const { reason, label, env_name } = secret_request ?? {};
  const name = label?.trim() || env_name || t(texts.aSecret);
  return reason?.trim() || t(texts.needSecret, { name });
}

export interface SecretRecord {
  resolved: boolean;
  conflict: boolean;
  error?: string;
  decision?: string;
  /** Answered from this page. */
  mine: boolean;
  by?: ApprovalActor;
}

export function secretRecordText(
  { secret_request }: ApprovalPayload,
  { resolved, conflict, error, decision, mine, by }: SecretRecord,
  t: Translate,
): string {
  if (!resolved && conflict) return error || t(texts.otherDevice);
  switch (decision) {
    case 'answer':
      return t(texts.secretProvided, { name: secret_request?.env_name || t(texts.secretWord) });
    case 'deny': {
      const isOthers = !mine && by !== undefined && by !== 'self';
      return t(isOthers ? texts.secretNotProvided : texts.skippedRequest);
    }
    default:
      return t(texts.resolved);
  }
}

export function sensitivePromptText({ sensitive_path }: ApprovalPayload, t: Translate): string {
  const name = sensitive_path?.machine_name?.trim();
  return (
    sensitive_path?.reason?.trim() || (name ? t(texts.sensNeedNamed, { name }) : t(texts.sensNeed))
  );
}

/** Epoch milliseconds, or infinity for a request that stays open. */
export function approvalExpiresAt({ expires_at }: Pick<ApprovalPayload, 'expires_at'>): number {
  const time = Date.parse(expires_at ?? '');
  return Number.isNaN(time) ? Infinity : time;
}

/** Undefined for a request that stays open. */
export function secondsLeft(
  approval: Pick<ApprovalPayload, 'expires_at'>,
  nowMs: number,
): number | undefined {
  const expiresAt = approvalExpiresAt(approval);
  return expiresAt === Infinity ? undefined : Math.max(0, Math.ceil((expiresAt - nowMs) / 1000));
}

export type SensitiveResult = 'allow' | 'deny' | 'expired';

export const sensitiveResultTexts: Readonly<Record<SensitiveResult, TextPair>> = {
  allow: texts.sensAllowed,
  deny: texts.sensDenied,
  expired: texts.sensExpired,
};

/** How a request for a sensitive place ended. The service denies what nobody answered in time. */
export function sensitiveResult(
  row: { approval: ApprovalPayload; decision?: string; resolvedAt?: string },
  answer: LocalAnswer | undefined,
  mine: boolean,
): SensitiveResult {
  if (answer?.status === 'conflict' && answer.expired) return 'expired';
  const isAnswered = answer?.status === 'done';
  const decision = row.decision ?? (isAnswered ? answer.decision : undefined);
  if (decision === 'allow') return 'allow';
  const hasLapsed = Date.parse(row.resolvedAt ?? '') >= approvalExpiresAt(row.approval);
  if (!mine && !isAnswered && hasLapsed) return 'expired';
  return decision === 'deny' ? 'deny' : 'expired';
}
