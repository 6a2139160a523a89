import type { DesktopLink, DesktopStatus } from '@qd/contracts/desktop.ts';
import type { SocketEvent } from '@qd/contracts/realtime.ts';
import { isRecord } from '@qd/core/json.ts';
import type { RealtimeClient } from '@qd/core/realtime/client.ts';
import { createRelayWatch, type DesktopRouteEvent } from '@qd/core/realtime/relayWatch.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import { createStore, type Store } from '@qd/core/stores/store.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { errorTextPair } from '#app/services/errorText.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import type { DeskConnection, DeskControl, LiveConnection } from './desk.ts';
import {
  afterOpenFailure,
  afterStatus,
  afterTakeFailure,
  controlAfter,
  isDown,
  openMode,
  withOwnGrant,
  type OpenMode,
  type OpenOptions,
} from './deskDecisions.ts';
import { isRuntimeOutdated } from './deskFailures.ts';
import { DeskFrames, NO_FRAMES, type DeskFramesState } from './deskFrames.ts';
import { DeskService, type DeskServiceOptions } from './deskService.ts';

export interface DeskMachineOptions extends DeskServiceOptions {
  /** Watches, unless this page has control already. */
  viewOnly: boolean;
  realtime: Pick<RealtimeClient, 'open' | 'onUserEvent'>;
  clock: Pick<Scheduler, 'now' | 'setTimeout' | 'clearTimeout'>;
  /** Phones only watch. */
  isWide: () => boolean;
  /** Follows which way the desktop is reached. */
  onRoute?: (event: DesktopRouteEvent) => void;
}

export interface DeskState extends DeskFramesState {
  connection: DeskConnection;
  notice?: TextPair | undefined;
}

const STATUS_POLL_MS = 5_000;
const STATUS_RECHECK_MS = 30_000;
const NOTICE_MS = 8_000;

type TimerName = 'open' | 'take' | 'poll' | 'recheck' | 'recovery' | 'notice';

/**
 * One view's connection to the desktop of a cloud server, from `connect` to `stop`.
 *
 *   connecting ──→ on ←──→ on with control
 *     ↑ ↺ starting  │
 *     └── connect ──┴──→ error, unsupported
 *
 * An answer counts only as long as nothing newer was asked: `#openRun` and `#takeRun` tell.
 */
export class DeskMachine {
  readonly store: Store<DeskState> = createStore<DeskState>({
    connection: { phase: 'connecting' },
    ...NO_FRAMES,
  });
  readonly frames: DeskFrames;
  readonly #options: DeskMachineOptions;
  readonly #timers: Partial<Record<TimerName, TimerHandle | undefined>> = {};
  readonly #service: DeskService;
  readonly #relay;
  #openRun = 0;
  #takeRun = 0;
  #lastOpen: OpenOptions = { forceView: true, keepOwn: false };
  #notReadyCount = 0;
  #downCount = 0;
  #stopFollowing: (() => void) | undefined;

  constructor(options: DeskMachineOptions) {
    this.#options = options;
    this.#service = new DeskService(options);
    const { workspaceId, memory, clock, onRoute } = options;
    this.#relay = createRelayWatch({
      workspaceId,
      memory: memory.routes,
      clock,
      ...(onRoute && { emit: onRoute }),
      onFallback: () => void this.#openDirectly(),
    });
    this.frames = new DeskFrames({
      clock,
      relay: this.#relay,
      renewLink: () => this.#renewLink(),
      onConflict: async () => this.#control !== undefined && this.#recheck(),
      onChange: (frames) => this.store.setState(frames),
    });
  }

  connect(): void {
    const { viewOnly, memory, workspaceId } = this.#options;
    const keepOwn = viewOnly && memory.epochs.has(workspaceId);
    void this.#open({ forceView: viewOnly, keepOwn });
  }

  /** Resolves to whether this view has control now. While the desktop comes up it tries again. */
  async take(attempt = 0): Promise<boolean> {
    this.#takeRun += 1;
    const run = this.#takeRun;
    this.#cancel('take');
    try {
      const link = await this.#service.requestLink('control');
      if (run !== this.#takeRun) return false;
      // An opening under way would put its own link over this one.
      this.#openRun += 1;
      this.#cancel('open');
      this.#setNotice(undefined);
      this.#showLink(link, { ctl: this.#service.hold(link) });
      return true;
    } catch (error) {
      if (run === this.#takeRun) this.#takeFailed(error, attempt);
      return false;
    }
  }

  /** Hands control back, and goes on watching. */
  async release(): Promise<void> {
    this.#takeRun += 1;
    const run = this.#takeRun;
    this.#cancel('take');
    this.frames.giveUpShown();
    try {
      await this.#service.handBack();
    } catch (error) {
      if (run !== this.#takeRun) return;
      this.frames.keepShown();
      this.#setNotice(formatPair(texts.releaseFailed, { error: errorTextPair(error) }));
      return;
    }
    if (run !== this.#takeRun) return;
    this.#service.forgetGrant();
    this.#watchAgain();
  }

  /** After the hint that too many views are open, only a fresh start helps. */
  retry(): void {
    if (this.store.getState().isCrowded) this.connect();
    else this.frames.retry();
  }

  /** Nobody looks any more. Control goes back, unless somebody else has it by now. */
  stop(): void {
    this.#openRun += 1;
    this.#takeRun += 1;
    this.#show({ phase: 'connecting' });
    for (const name of Object.keys(this.#timers) as TimerName[]) this.#cancel(name);
    this.store.setState({ notice: undefined });
    this.#service.handBackOnClose();
  }

  /** The page is closed or loaded again. */
  leavePage(): void {
    this.#service.handBackOnLeave();
  }

  get #control(): DeskControl | undefined {
    const { connection } = this.store.getState();
    return connection.phase === 'on' ? connection.ctl : undefined;
  }

  async #open(options: OpenOptions, attempt = 0): Promise<void> {
    const run = this.#beginOpening(options, attempt);
    const { connection } = this.store.getState();
    const isWaiting = attempt > 0 && connection.phase === 'connecting';
    this.#show(isWaiting ? connection : { phase: 'connecting' });
    await this.#finishOpening(run, options, attempt);
  }

  /** Goes on without control. The picture stays until the new link has one. */
  #watchAgain(status?: DesktopStatus): void {
    const options = { forceView: true, keepOwn: false };
    const { connection } = this.store.getState();
    this.frames.giveUpShown();
    if (connection.phase !== 'on') {
      void this.#open(options);
      return;
    }
    const run = this.#beginOpening(options, 0);
    this.#show({ ...connection, ...(status && { status }), ctl: undefined, otherControl: false });
    void this.#finishOpening(run, options, 0);
  }

  #beginOpening(options: OpenOptions, attempt: number): number {
    this.#openRun += 1;
    this.#cancel('open');
    if (attempt === 0) {
      this.#lastOpen = options;
      this.#notReadyCount = 0;
      this.#relay.opening();
    }
    return this.#openRun;
  }

  async #finishOpening(run: number, options: OpenOptions, attempt: number): Promise<void> {
    try {
      const { mode, otherControl, status } = await this.#chooseMode(options);
      if (run !== this.#openRun) return;
      const link = await this.#service.requestLink(mode);
      if (run !== this.#openRun) return;
      if (mode === 'view') this.#service.forgetGrant();
      this.#showLink(link, {
        ...(status && { status }),
        ...(mode === 'control' && { ctl: this.#service.hold(link) }),
        ...(otherControl && { otherControl }),
      });
    } catch (error) {
      if (run !== this.#openRun) return;
      const tries = { attempt, notReady: this.#notReadyCount };
      const { connection, retryMs } = afterOpenFailure(error, tries);
      if (connection.phase === 'connecting' && connection.notReady) this.#notReadyCount += 1;
      this.#show(connection);
      if (retryMs === undefined) return;
      this.#start('open', retryMs, () => void this.#open(options, attempt + 1));
    }
  }

  async #chooseMode(options: OpenOptions): Promise<OpenMode & { status?: DesktopStatus }> {
    const { isWide, memory, workspaceId } = this.#options;
    if ((options.forceView && !options.keepOwn) || !isWide()) return { mode: 'view' };
    // Another view of this page may just have ended its control.
    await memory.handBacks.get(workspaceId);
    const status = await this.#service.readStatus().catch(() => undefined);
    if (!status) return { mode: 'view' };
    return { ...openMode(status, options, memory.epochs.get(workspaceId)), status };
  }

  #showLink(link: DesktopLink, details: Omit<LiveConnection, 'phase' | 'link'>): void {
    const { connection } = this.store.getState();
    this.#relay.linked(link);
    if (connection.phase !== 'on') {
      this.frames.show(link);
      this.#show({ phase: 'on', link, ...details });
      return;
    }
    this.frames.replace(link);
    const { status, preparing, hasBeenReady } = connection;
    this.#show({ phase: 'on', link, status, preparing, hasBeenReady, ...details });
    void this.#recheck();
  }

  #show(connection: DeskConnection): void {
    const wasLive = this.store.getState().connection.phase === 'on';
    this.store.setState({ connection: withOwnGrant(connection) });
    this.#cancel('recovery');
    if (connection.phase === 'error' && connection.failed) this.#waitForRecovery();
    const isLive = connection.phase === 'on';
    if (isLive && !wasLive) this.#enterLive();
    if (!isLive && wasLive) this.#leaveLive();
  }

  #enterLive(): void {
    const { realtime, workspaceId } = this.#options;
    this.#downCount = 0;
    this.#stopFollowing = realtime.onUserEvent((event) => {
      if (isControlChange(event, workspaceId)) void this.#recheck();
    });
    realtime.open();
    const recheck = () => {
      void this.#recheck();
      this.#start('recheck', STATUS_RECHECK_MS, recheck);
    };
    recheck();
  }

  #leaveLive(): void {
    this.#stopFollowing?.();
    this.#stopFollowing = undefined;
    this.#cancel('recheck');
    this.#cancel('poll');
    this.#relay.stop();
    this.frames.clear();
  }

  /** Compares this view with the service. Resolves to whether control turned out to be lost. */
  async #recheck(): Promise<boolean> {
    const run = this.#openRun;
    const status = await this.#service.readSettledStatus().catch(() => undefined);
    const { connection } = this.store.getState();
    if (!status || run !== this.#openRun || connection.phase !== 'on') return false;

    const { ctl } = connection;
    if (ctl && !isDown(status) && controlAfter(status, ctl) !== 'held') {
      this.#service.forgetGrant();
      this.#setNotice(status.controller ? texts.takenElsewhere : texts.controlEnded);
      this.#watchAgain(status);
      return true;
    }
    this.#followStatus(connection, status);
    return false;
  }

  #followStatus(connection: LiveConnection, status: DesktopStatus): void {
    this.#cancel('poll');
    this.#downCount = isDown(status) ? this.#downCount + 1 : 0;
    const next = afterStatus(connection, status, this.#downCount);
    if (next.phase === 'on' && status.state !== 'ready') {
      this.#start('poll', STATUS_POLL_MS, () => void this.#recheck());
    }
    this.#show(next);
  }

  #waitForRecovery(): void {
    this.#start('recovery', STATUS_POLL_MS, () => void this.#checkRecovery());
  }

  async #checkRecovery(): Promise<void> {
    const run = this.#openRun;
    const status = await this.#service.readStatus().catch(() => undefined);
    if (run !== this.#openRun) return;
    if (status?.state === 'ready') this.#show({ phase: 'error', error: texts.desktopBack });
    else this.#waitForRecovery();
  }

  /** Another link of the kind that this view has, for a frame that can't use the old one. */
  async #renewLink(): Promise<DesktopLink | undefined> {
    const run = this.#openRun;
    try {
      const keepsControl = this.#control !== undefined && (await this.#stillHasControl());
      if (run !== this.#openRun) return undefined;
      const link = await this.#service.requestLink(keepsControl ? 'control' : 'view');
      const { connection } = this.store.getState();
      if (run !== this.#openRun || connection.phase !== 'on') return undefined;
      this.#relay.linked(link);
      const ctl = keepsControl ? this.#service.hold(link, connection.ctl?.at) : undefined;
      this.#show({ ...connection, link, ctl });
      return link;
    } catch (error) {
      if (run === this.#openRun && isRuntimeOutdated(error)) this.#show({ phase: 'unsupported' });
      return undefined;
    }
  }

  /** Fails when that can't be told, or when there is no desktop to renew a link to. */
  async #stillHasControl(): Promise<boolean> {
    const run = this.#openRun;
    const status = await this.#service.readStatus();
    if (isDown(status)) throw new Error(status.state);
    const { connection } = this.store.getState();
    if (run !== this.#openRun || connection.phase !== 'on' || !connection.ctl) return false;
    const control = controlAfter(status, connection.ctl);
    if (control === 'held') return true;
    this.#service.forgetGrant();
    this.#show({ ...connection, ctl: undefined, status });
    this.#setNotice(control === 'taken' ? texts.takenElsewhereSwitch : texts.controlSessionEnded);
    return false;
  }

  /** The relay has failed: opens again, around it, with the control that this view has or gets. */
  async #openDirectly(): Promise<void> {
    this.#takeRun += 1;
    this.#cancel('take');
    this.#openRun += 1;
    const run = this.#openRun;
    const hadControl = this.#control !== undefined;
    const getsControl = await this.#service.holdRequested(() => run === this.#openRun);
    if (run !== this.#openRun) return;
    const { forceView, keepOwn } = this.#lastOpen;
    await this.#open({ forceView, keepOwn: keepOwn || hadControl || getsControl });
  }

  #takeFailed(error: unknown, attempt: number): void {
    if (isRuntimeOutdated(error)) {
      this.#openRun += 1;
      this.#show({ phase: 'unsupported' });
      return;
    }
    const { notice, retryMs } = afterTakeFailure(error, attempt);
    this.#setNotice(notice);
    if (retryMs !== undefined) this.#start('take', retryMs, () => void this.take(attempt + 1));
  }

  #setNotice(notice: TextPair | undefined): void {
    this.store.setState({ notice });
    this.#cancel('notice');
    if (notice) this.#start('notice', NOTICE_MS, () => this.#setNotice(undefined));
  }

  #start(name: TimerName, delayMs: number, run: () => void): void {
    this.#cancel(name);
    this.#timers[name] = this.#options.clock.setTimeout(run, delayMs);
  }

  #cancel(name: TimerName): void {
    this.#options.clock.clearTimeout(this.#timers[name]);
  }
}

function isControlChange({ type, payload }: SocketEvent, workspaceId: string): boolean {
  if (type !== 'desktop.control_changed') return false;
  const changed = isRecord(payload) ? payload.workspace_id : undefined;
  return changed === undefined || changed === workspaceId;
}
