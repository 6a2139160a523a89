/*
 * Turns a desk's state into the short texts shown around it. These are pure functions that take
 * the translator as an argument, so they can be tested without rendering. The connection text and
 * the control text are separate: the first reads the phase and its flags, the second the status
 * reported for the desktop.
 */
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import type { Translate } from '#kit/text/useT.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import type { Desk } from '../desktop-connection/index.ts';

/** The picture moves. */
export function isLive({ phase, starting, conn }: Desk): boolean {
  return phase === 'on' && !starting && conn === 'ok';
}

/**
 * Either sign is enough: the desk's own flag or the reported state.
 */
export function isComingUp({ notReady, status }: Desk): boolean {
  return notReady === true || status?.state === 'starting';
}

/** How the connection stands. */
export function statusText(desk: Desk, t: Translate, latencyMs?: number | null): string {
  // Tests the type rather than the value, so 0 ms is still shown, while null and undefined fall
  // through to the plain text.
  if (isLive(desk) && typeof latencyMs === 'number') {
    return t(texts.connectedMs, { ms: latencyMs });
  }
  return t(statusTextOf(desk));
}

/**
 * The first match wins. Trouble with the connection comes before any word on starting, so a desk
 * that is on, starting and reconnecting says "Reconnecting".
 */
function statusTextOf(desk: Desk) {
  const { phase, conn, preparing, starting, failed, timedOut } = desk;
  if (phase === 'unsupported') return texts.desktopUnavailable;
  if (phase === 'on' && conn === 'reconnecting') return texts.reconnecting;
  if (phase === 'on' && conn !== 'ok') return texts.notConnected;
  if (phase === 'on' && preparing) {
    return isComingUp(desk) ? texts.gettingReady : texts.preparingDesktop;
  }
  // Holds in any phase that gets this far, so a desk that is connecting and starting names the
  // start rather than the connection.
  if (starting) return isComingUp(desk) ? texts.gettingReady : texts.desktopStarting;
  if (phase === 'on') return texts.connected;
  if (phase === 'connecting') return texts.connecting;
  // What is left besides an error, such as idle, counts as not connected. The lines below tell the
  // kinds of error apart.
  if (phase !== 'error') return texts.notConnected;
  if (failed) return texts.desktopUnavailable;
  return timedOut ? texts.notReadyYet : texts.connectionLost;
}

/** Who works on the desktop. `heldEpoch` is the grant of the view that asks. */
export function controlSummary(
  status: DesktopStatus | undefined,
  heldEpoch: number | undefined,
  t: Translate,
): string {
  if (!status) return '';
  const { controller, control_epoch, running_tasks: n = 0 } = status;
  if (controller) {
    // `self` alone isn't enough, as the epoch must match too. The check for undefined keeps a view
    // without a grant from matching a status without an epoch.
    const isMine = controller.self && heldEpoch !== undefined && control_epoch === heldEpoch;
    return t(isMine ? texts.youHaveControl : texts.controlledElsewhere);
  }
  return n > 0 ? t(texts.agentRunning, { n }) : t(texts.idle);
}

/** Minutes and seconds. The minutes go on past the hour. */
export function formatControlTime(ms: number): string {
  // Rounds down to whole seconds and stops at zero, so a clock that runs slightly behind never
  // gives a negative time.
  const seconds = Math.max(0, Math.floor(ms / 1_000));
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

/**
 * Empty strings are dropped as well as false and undefined, so no stray dots appear between the
 * facts.
 */
export function joinFacts(...facts: (string | false | undefined)[]): string {
  return facts.filter(Boolean).join(' · ');
}
