import type { DesktopRefusal } from '@qd/contracts/desktop.ts';
import { ApiError, isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';

/** The cloud server's software is older than the desktop. */
export function isRuntimeOutdated(error: unknown): boolean {
  return refusal(error) === 'runtime_outdated';
}

/** Why a cloud server that runs has no desktop to show now. */
export function desktopFailureReason(
  error: unknown,
): Exclude<DesktopRefusal, 'runtime_outdated'> | undefined {
  const reason = refusal(error);
  return reason === 'desktop_not_ready' || reason === 'desktop_failed' ? reason : undefined;
}

/** After how many seconds to ask again; undefined when the failure is of another kind. */
export function upstreamRetrySeconds(error: unknown): number | undefined {
  if (!(error instanceof ApiError)) return undefined;
  if (error.status !== 503 && error.code !== 'UPSTREAM_UNAVAILABLE') return undefined;
  return Math.min(error.retryAfter ?? 3, 30);
}

function refusal(error: unknown): string | undefined {
  return isApiErrorCode(error, 'ENV_NOT_READY') ? refusalReason(error) : undefined;
}
