/*
 * Puts a failed load into one translated sentence for the banner.
 */
import { deviceUnavailableReason } from '#app/services/deviceUnavailable.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { translate } from '#kit/text/language.ts';
import { changesTexts as texts } from './changesTexts.ts';

/** Why nobody can say what the session has changed. */
export function loadChangesError(failure: unknown): string {
  // An unavailable device has a title that says more than the general text for errors.
  const reason = deviceUnavailableReason(failure)?.title ?? uiErrorText(failure);
  return translate(texts.loadChangesFailed, { reason });
}
