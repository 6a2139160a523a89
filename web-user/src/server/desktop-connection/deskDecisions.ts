import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import type { DeskConnection, DeskControl, LiveConnection } from './desk.ts';
import { desktopFailureReason, isRuntimeOutdated, upstreamRetrySeconds } from './deskFailures.ts';

// What a desk makes of the service's answers.

const UPSTREAM_RETRIES = 20;
const NOT_READY_RETRIES = 30;
const NOT_READY_RETRY_MS = 4_000;
/** So many times in a row the desktop may be down. */
const DOWN_LIMIT = 3;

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
  const isOwn = status.control_epoch !== undefined && status.control_epoch === ownEpoch;
  if (!status.controller) return { mode: keepOwn && !isOwn ? 'view' : 'control' };
  return isOwn ? { mode: 'control' } : { mode: 'view', otherControl: true };
}

export function isDown({ state }: DesktopStatus): boolean {
  return state === 'stopped' || state === 'failed';
}

/** What has become of a view's control: another one has taken it, or it is over. */
export function controlAfter(
  { controller, control_epoch = 0 }: DesktopStatus,
  { epoch }: DeskControl,
): 'held' | 'taken' | 'over' {
  if (control_epoch > epoch) return 'taken';
  if (!controller) return 'over';
  return controller.self ? 'held' : 'taken';
}

/** A status that is older than the view's grant would say that somebody else has control. */
export function withOwnGrant(connection: DeskConnection): DeskConnection {
  if (connection.phase !== 'on' || !connection.ctl || !connection.status) return connection;
  const { ctl, status } = connection;
  if ((status.control_epoch ?? 0) >= ctl.epoch) return connection;
  return {
    ...connection,
    status: { ...status, control_epoch: ctl.epoch, controller: { self: true } },
  };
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

/** What the user hears when control can't be had, and when it is tried again. */
export function afterTakeFailure(
  error: unknown,
  attempt: number,
): { notice: TextPair; retryMs?: number } {
  const reason = desktopFailureReason(error);
  if (reason === 'desktop_not_ready') {
    return attempt < NOT_READY_RETRIES
      ? { notice: texts.takingWhenReady, retryMs: NOT_READY_RETRY_MS }
      : { notice: texts.notReadyTryLater };
  }
  if (reason === 'desktop_failed') return { notice: texts.desktopUnavailable };
  return { notice: formatPair(texts.takeFailed, { error: errorTextPair(error) }) };
}

/** What a live view shows after a status, of which `downCount` in a row have said that it is down. */
export function afterStatus(
  connection: LiveConnection,
  status: DesktopStatus,
  downCount: number,
): DeskConnection {
  if (downCount >= DOWN_LIMIT) {
    return status.state === 'failed' ? FAILED : { phase: 'error', error: texts.desktopStopped };
  }
  return {
    ...connection,
    status,
    // Once the other one is gone, nothing is to be said of it.
    otherControl: connection.otherControl && status.controller !== undefined,
    preparing: ['unknown', 'starting'].includes(status.state) || isDown(status),
    hasBeenReady: status.state === 'ready' || connection.hasBeenReady,
  };
}

const FAILED = {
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
