import type { Scheduler, TimerHandle } from '../../runtime.ts';

/** Why a connection may have died without a sign. */
export type WakeReason =
  | 'foreground'
  | 'foreground-long'
  | 'resume'
  | 'network-changed'
  | 'online'
  | 'retry';

export type ProbeOutcome = 'alive' | 'reconnect' | 'silent-socket';

interface ProbeMode {
  timeoutMs: number;
  /** Waits a second time-out before it gives up. */
  isTolerant: boolean;
  /** After a long suspension a silent socket is dead as soon as the host answers over HTTP. */
  isLong: boolean;
}

const PROBE_MODES: Record<WakeReason, ProbeMode> = {
  foreground: { timeoutMs: 15_000, isTolerant: true, isLong: false },
  'foreground-long': { timeoutMs: 2000, isTolerant: false, isLong: true },
  resume: { timeoutMs: 2000, isTolerant: false, isLong: true },
  'network-changed': { timeoutMs: 3000, isTolerant: false, isLong: false },
  online: { timeoutMs: 3000, isTolerant: false, isLong: false },
  retry: { timeoutMs: 3000, isTolerant: false, isLong: false },
};

/** What arrives this soon after the wake-up was under way before and proves nothing. */
const PROBE_GRACE_MS = 300;
const SILENT_CHECK_DELAY_MS = 200;
const HOST_RECHECK_MS = 1000;
/** How long a short probe gives a socket that stays silent while the host answers. */
const SILENT_WINDOW_MS = 2500;

export interface WakeProbeOptions {
  scheduler: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
  /** Whether the service answers over HTTP. Without it only the deadline decides. */
  checkHost?: () => Promise<boolean>;
  sendPing: () => void;
  onEnd: (result: { reason: WakeReason; outcome: ProbeOutcome; ms: number }) => void;
}

export interface WakeProbe {
  isRunning: () => boolean;
  /** Starts a probe, or makes the running one at least as strict. */
  start: (reason: WakeReason) => void;
  /** Something arrived over the socket. */
  noteTraffic: () => void;
  /** Ends the probe without a verdict. */
  cancel: () => void;
}

interface ProbeState {
  /** Of the first request; later ones merge into it. */
  readonly reason: WakeReason;
  readonly startedAt: number;
  isInGrace: boolean;
  isTolerant: boolean;
  isLong: boolean;
  /** Whether a silent socket may be told by asking the host. */
  wantsSilentCheck: boolean;
  isCheckingHost: boolean;
  deadline: number;
  deadlineTimer?: TimerHandle;
  graceTimer?: TimerHandle;
  silentTimer?: TimerHandle;
}

/**
 * Finds out within seconds whether an open socket still carries anything after the page or computer
 * woke up: a ping must be answered. An HTTP check tells a dead socket from a dead network.
 */
export function createWakeProbe(options: WakeProbeOptions): WakeProbe {
  const { scheduler, checkHost, sendPing, onEnd } = options;
  let running: ProbeState | undefined;

  function start(reason: WakeReason): void {
    const mode = PROBE_MODES[reason];
    const deadline = scheduler.now() + mode.timeoutMs;
    if (running) {
      merge(running, reason, deadline);
      return;
    }

    const probe: ProbeState = {
      reason,
      startedAt: scheduler.now(),
      isInGrace: true,
      isTolerant: mode.isTolerant,
      isLong: mode.isLong,
      wantsSilentCheck: reason !== 'foreground',
      isCheckingHost: false,
      deadline,
    };
    running = probe;
    sendPing();
    probe.graceTimer = scheduler.setTimeout(() => endGrace(probe), PROBE_GRACE_MS);
    armDeadline(probe);
  }

  function merge(probe: ProbeState, reason: WakeReason, deadline: number): void {
    if (PROBE_MODES[reason].isLong) probe.isLong = true;
    if (deadline < probe.deadline) {
      probe.deadline = deadline;
      armDeadline(probe);
    }
    if (reason !== 'foreground') {
      probe.isTolerant = false;
      probe.wantsSilentCheck = true;
      if (!probe.isInGrace) armSilentCheck(probe, SILENT_CHECK_DELAY_MS);
    }
    sendPing();
  }

  function endGrace(probe: ProbeState): void {
    probe.isInGrace = false;
    sendPing();
    if (probe.wantsSilentCheck) armSilentCheck(probe, SILENT_CHECK_DELAY_MS);
  }

  function armDeadline(probe: ProbeState): void {
    scheduler.clearTimeout(probe.deadlineTimer);
    probe.deadlineTimer = scheduler.setTimeout(() => {
      if (!probe.isTolerant) {
        end(probe, 'reconnect');
        return;
      }
      probe.isTolerant = false;
      sendPing();
      probe.deadline = scheduler.now() + PROBE_MODES[probe.reason].timeoutMs;
      armDeadline(probe);
    }, probe.deadline - scheduler.now());
  }

  function armSilentCheck(probe: ProbeState, delayMs: number): void {
    if (!checkHost || probe.silentTimer || probe.isCheckingHost) return;
    probe.silentTimer = scheduler.setTimeout(() => {
      probe.silentTimer = undefined;
      void checkSilence(probe);
    }, delayMs);
  }

  // Any message after the grace ends the probe, so while it runs the socket is silent.
  async function checkSilence(probe: ProbeState): Promise<void> {
    probe.isCheckingHost = true;
    const isHostUp = await askHost();
    if (running !== probe) return;
    probe.isCheckingHost = false;

    if (!isHostUp) {
      armSilentCheck(probe, HOST_RECHECK_MS);
      return;
    }
    const leftMs = probe.startedAt + SILENT_WINDOW_MS - scheduler.now();
    if (probe.isLong || leftMs <= 0) {
      end(probe, 'silent-socket');
      return;
    }
    probe.silentTimer = scheduler.setTimeout(() => end(probe, 'silent-socket'), leftMs);
  }

  async function askHost(): Promise<boolean> {
    try {
      return (await checkHost?.()) ?? false;
    } catch {
      return false; // unreachable
    }
  }

  function end(probe: ProbeState, outcome: ProbeOutcome): void {
    cancel();
    onEnd({ reason: probe.reason, outcome, ms: scheduler.now() - probe.startedAt });
  }

  function cancel(): void {
    scheduler.clearTimeout(running?.deadlineTimer);
    scheduler.clearTimeout(running?.graceTimer);
    scheduler.clearTimeout(running?.silentTimer);
    running = undefined;
  }

  return {
    isRunning: () => running !== undefined,
    start,
    noteTraffic() {
      if (running && !running.isInGrace) end(running, 'alive');
    },
    cancel,
  };
}
