import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import { computerTexts as texts } from '../computerTexts.ts';
import type { DeskConnection, DeskControl } from './desk.ts';
import { desktopFailureReason, isRuntimeOutdated, upstreamRetrySeconds } from './deskFailures.ts';

// What a desk makes of the service's answers.

export const UPSTREAM_RETRIES = 20;
export const NOT_READY_RETRIES = 30;
export const NOT_READY_RETRY_MS = 4_000;

/** What an opening view wants. */
export interface OpenOptions {
  /** To watch, and leave control to others. */
  forceView: boolean;
  /** To have control again if this page has it. */
  keepOwn: boolean;
}

export interface OpenMode {
  mode: 'view' | 'control';
  otherControl?: true;
}

/** How to open a desktop whose status is known. `ownEpoch` is the grant that this page has. */
export function openMode(
  status: DesktopStatus,
  { keepOwn }: OpenOptions,
  ownEpoch: number | undefined,
): OpenMode {
  if (!status.controller) return { mode: keepOwn ? 'view' : 'control' };
  const isOwn = status.control_epoch !== undefined && status.control_epoch === ownEpoch;
  return isOwn ? { mode: 'control' } : { mode: 'view', otherControl: true };
}

export function isDown({ state }: DesktopStatus): boolean {
  return state === 'stopped' || state === 'failed';
}

/** Control has gone to another view, or is over. */
export function hasLostControl(status: DesktopStatus, { epoch }: DeskControl): boolean {
  return (status.control_epoch ?? 0) > epoch || status.controller?.self !== true;
}

/** Whether the service still shows this very grant. */
export function isGranted(status: DesktopStatus, epoch: number): boolean {
  return status.controller !== undefined && (status.control_epoch ?? 0) === epoch;
}

export interface OpenTries {
  /** How often this opening has been repeated, for whatever reason. */
  attempt: number;
  /** How often because the desktop wasn't ready. */
  notReady: number;
}

/** What becomes of a view that couldn't be opened, and when it tries again. */
export interface AfterFailure {
  connection: DeskConnection;
  retryMs?: number;
}

export function afterOpenFailure(error: unknown, tries: OpenTries): AfterFailure {
  const retrySeconds = upstreamRetrySeconds(error);
  if (retrySeconds !== undefined && tries.attempt < UPSTREAM_RETRIES) {
    return { connection: { phase: 'connecting', starting: true }, retryMs: retrySeconds * 1_000 };
  }
  const reason = desktopFailureReason(error);
  if (reason === 'desktop_not_ready' && tries.notReady < NOT_READY_RETRIES) {
    return {
      connection: { phase: 'connecting', starting: true, notReady: true },
      retryMs: NOT_READY_RETRY_MS,
    };
  }
  if (reason === 'desktop_not_ready') {
    return { connection: { phase: 'error', error: texts.notReadyYet, timedOut: true } };
  }
  if (reason === 'desktop_failed') return { connection: FAILED };
  if (isRuntimeOutdated(error)) return { connection: { phase: 'unsupported' } };
  return { connection: { phase: 'error', error: openErrorText(error) } };
}

export const FAILED = {
  phase: 'error',
  error: texts.desktopUnavailable,
  failed: true,
} satisfies DeskConnection;

function openErrorText(error: unknown): TextPair {
  if (isApiErrorCode(error, 'LIMIT_EXCEEDED')) return texts.trafficUsedUp;
  if (isApiErrorCode(error, 'ENV_NOT_READY')) return texts.serverNotReady;
  if (isApiErrorCode(error, 'ENTITLEMENT_REQUIRED') || isApiErrorCode(error, 'PLAN_REQUIRED')) {
    return texts.noPlan;
  }
  return errorTextPair(error);
}
