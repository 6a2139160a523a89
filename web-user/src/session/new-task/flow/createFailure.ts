import { isWorthResending } from '@qd/core/realtime/outboxItem.ts';
import type { TextPair } from '@qd/core/text.ts';
import {
  isPlanRequiredNoSubscription,
  planGuideForError,
  type PlanGuide,
} from '#account/plan-guide/index.ts';
import { noticeTexts } from '#app/notices/index.ts';
import { isSourceUnavailable } from '#app/sendFailures.ts';
import { errorTextPair } from '#app/services/errorText.ts';

/** What a failed creation of a session means for the user. */
export interface CreateFailure {
  message: TextPair;
  /** The message can wait for a paid plan. */
  planRequired: boolean;
  sourceUnavailable: boolean;
  guide: PlanGuide | null;
  /** The session may be there all the same. */
  isTransient: boolean;
}

export function classifyCreateFailure(error: unknown): CreateFailure {
  const planRequired = isPlanRequiredNoSubscription(error);
  const sourceUnavailable = isSourceUnavailable(error);
  return {
    message: sourceUnavailable ? noticeTexts.sourceUnavailable : errorTextPair(error),
    planRequired,
    sourceUnavailable,
    guide: planRequired || sourceUnavailable ? null : planGuideForError(error),
    isTransient: isWorthResending(error),
  };
}
