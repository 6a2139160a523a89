import { errorCodeMetaOf } from '@qd/core/api/errors.ts';
import { translate } from '#kit/text/language.ts';
import type { Translate } from '#kit/text/useT.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { accountTexts } from '../accountTexts.ts';
import { plusTexts } from './plusTexts.ts';

export function apiErrorCode(error: unknown): string {
  return textIn(error, 'code');
}

/** What the service added to its error under that name; empty without it. */
function apiErrorDetail(error: unknown, key: string): string {
  return textIn(fieldOf(fieldOf(error, 'body'), 'details'), key);
}

export function apiErrorReason(error: unknown): string {
  return apiErrorDetail(error, 'reason');
}

/** The service refused the request itself: sending it again helps nothing. */
export function isClientError(error: unknown): boolean {
  const code = apiErrorCode(error);
  const status = errorCodeMetaOf(code)?.http ?? 0;
  return code !== 'RATE_LIMITED' && status >= 400 && status < 500;
}

export function isGeoSoldOut(error: unknown): boolean {
  return isLimit(error) && ['', 'geo_sold_out'].includes(apiErrorDetail(error, 'limited_by'));
}

/** The region has no servers of the plan's size. */
export function isGeoNoTarget(error: unknown): boolean {
  return isLimit(error) && apiErrorDetail(error, 'limited_by') === 'geo_no_target';
}

export function isGeoLimit(error: unknown): boolean {
  return isGeoSoldOut(error) || isGeoNoTarget(error);
}

/** Why a subscription couldn't be managed. */
export function manageErrorText(error: unknown, fallback: (error: unknown) => string): string {
  const code = apiErrorCode(error);
  const reason = apiErrorReason(error);
  if (code === 'CONFLICT' && reason === 'not_stripe_subscription') {
    return translate(plusTexts.notStripe);
  }
  if (code === 'CONFLICT' && reason === 'portal_not_configured') {
    return translate(plusTexts.portalUnavailable);
  }
  return code === 'NOT_FOUND' ? translate(plusTexts.noBilling) : fallback(error);
}

/** `pending`: the service doesn’t have this yet, which is no failure. */
export function comingSoonText(
  error: unknown,
  t: Translate = translate,
): { pending: boolean; text: string } {
  const pending = apiErrorCode(error) === 'NOT_IMPLEMENTED';
  return { pending, text: pending ? t(accountTexts.notOpen) : errorMessage(error) };
}

const isLimit = (error: unknown): boolean => apiErrorCode(error) === 'LIMIT_EXCEEDED';

function textIn(record: unknown, key: string): string {
  const value = fieldOf(record, key);
  return typeof value === 'string' ? value : '';
}

function fieldOf(record: unknown, key: string): unknown {
  if (typeof record !== 'object' || record === null) return undefined;
  return (record as Record<string, unknown>)[key];
}
