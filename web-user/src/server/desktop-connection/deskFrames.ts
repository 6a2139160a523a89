import type { DesktopLink } from '@qd/contracts/desktop.ts';
import type { RelayWatch } from '@qd/core/realtime/relayWatch.ts';
import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';
import type { DeskFrame, DeskFrameState, DeskLayer } from './desk.ts';
import { FrameLink, type FrameLinkPhase } from './frameLink.ts';
import {
  isControlConflict,
  parseConnectionState,
  parseDesktopMessage,
  safeDeskUrl,
} from './frameMessages.ts';

export interface DeskFramesState {
  conn: FrameLinkPhase;
  frame: DeskFrameState;
  /** Nothing ever connected: other windows likely show as many desktops as there may be. */
  isCrowded: boolean;
}

export interface DeskFramesOptions {
  clock: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  relay: RelayWatch;
  /** Gets another link of the same kind. */
  renewLink: () => Promise<DesktopLink | undefined>;
  /** Another view seems to have control. Resolves to whether that has been dealt with. */
  onConflict: () => Promise<boolean>;
  onChange: (state: DeskFramesState) => void;
}

/** What arrives at the window from any other window. */
export type DeskMessageEvent = Pick<MessageEvent<unknown>, 'data' | 'origin' | 'source'>;

/** A frame has to say by then that it is connected. */
const CONNECT_WATCHDOG_MS = 10_000;
/** After trouble, one that doesn't is likely an error page, and the next try follows sooner. */
const RELOAD_WATCHDOG_MS = 3_000;
/** A frame that is no longer in view stays behind the new one while that one fades in. */
const LEAVING_MS = 300;

export const NO_FRAMES: DeskFramesState = {
  conn: 'ok',
  frame: { nonce: 0, committed: 0, layers: [] },
  isCrowded: false,
};

/**
 * The frames that show one desktop. A link can be loaded once, so each new one gets a frame of its own.
 * It comes up behind the one in view, and takes its place when it has a picture.
 */
export class DeskFrames {
  readonly #options: DeskFramesOptions;
  readonly #link: FrameLink;
  readonly #shown = new Map<number, DeskFrame>();
  readonly #usedUrls = new Set<string>();
  #state = NO_FRAMES;
  #url: string | undefined;
  /** Frames below this number show what has been given up. What they report is expected. */
  #firstHeard = 0;
  /** The newest frame has said so. */
  #isConnected = false;
  #watchdog: TimerHandle | undefined;
  #leaving: TimerHandle | undefined;
  #renewal: Promise<boolean> | undefined;

  constructor(options: DeskFramesOptions) {
    this.#options = options;
    this.#link = new FrameLink({
      clock: options.clock,
      onPhase: (conn) => this.#set({ conn }),
      onReload: () => {
        this.#addLayer();
        // However often a silent relay is tried, its time runs out.
        if (!options.relay.pending()) options.relay.rearm();
      },
      onReauth: () => this.#renewBehind(),
      onCommit: () => this.#commit(),
    });
  }

  /** Shows a link in place of whatever was there. */
  show(link: DesktopLink): void {
    this.#linkTo(link);
    const number = this.#state.frame.nonce + 1;
    this.#set({
      frame: { nonce: number, committed: number, layers: [this.#layer(number)] },
    });
  }

  /** Shows a link as soon as it has a picture; until then the old one stays. */
  replace(link: DesktopLink): void {
    this.giveUpShown();
    this.#linkTo(link);
    this.#addLayer();
  }

  /** What the present frames show is about to end. */
  giveUpShown(): void {
    this.#firstHeard = this.#state.frame.nonce + 1;
  }

  /** It goes on after all. */
  keepShown(): void {
    this.#firstHeard = this.#state.frame.committed;
  }

  /** Ends all that is under way. */
  clear(): void {
    const { clock } = this.#options;
    this.#link.reset();
    clock.clearTimeout(this.#watchdog);
    clock.clearTimeout(this.#leaving);
    this.#url = undefined;
    this.#set({ isCrowded: false, frame: { ...this.#state.frame, layers: [] } });
  }

  retry(): void {
    this.#link.retry();
  }

  linkUsed(): boolean {
    return this.#url !== undefined && this.#usedUrls.has(this.#url);
  }

  /** For a view that begins to show frames: with a link that has been loaded, it needs another. */
  renew(): Promise<boolean> {
    if (!this.linkUsed()) return Promise.resolve(true);
    this.#renewal ??= this.#options
      .renewLink()
      .then((link) => {
        if (link) this.show(link);
        return link !== undefined;
      })
      .finally(() => {
        this.#renewal = undefined;
      });
    return this.#renewal;
  }

  register(number: number, frame: DeskFrame | null): void {
    if (frame) {
      this.#shown.set(number, frame);
      const url = this.#state.frame.layers.find((layer) => layer.number === number)?.url;
      if (url && url !== 'about:blank') this.#usedUrls.add(url);
      return;
    }
    this.#shown.delete(number);
    // The view is gone. The next one begins with the newest frame alone.
    const { nonce, layers } = this.#state.frame;
    if (this.#shown.size === 0 && layers.length > 1) this.#keepFrom(nonce);
  }

  loaded(number: number): void {
    if (number === this.#state.frame.nonce) this.#watch();
  }

  /** Takes what the desktop's page has to say. Other windows' messages change nothing. */
  receive(event: DeskMessageEvent): void {
    const number = this.#senderOf(event);
    if (number === undefined || number < this.#firstHeard) return;
    if (parseConnectionState(event.data) === 'connected') {
      this.#connected(number);
      return;
    }
    const trouble = parseDesktopMessage(event.data);
    if (!trouble) return;

    const { clock, relay, onConflict } = this.#options;
    clock.clearTimeout(this.#watchdog);
    if (!trouble.isIdle) relay.status();
    this.#set({ isCrowded: false });
    if (trouble.state === 'unavailable' && relay.unavailable(trouble.reason)) return;
    if (isControlConflict(trouble)) {
      void onConflict().then((isSettled) => {
        if (!isSettled && number >= this.#firstHeard) this.#link.notify('unavailable');
      });
    } else if (trouble.state === 'limited' && this.#isReplacing()) {
      // The frame that it is to replace counts too. Without it there is room.
      this.#keepFrom(number);
      this.#link.notify('reauth');
    } else {
      this.#link.notify(trouble.state);
    }
  }

  #senderOf({ source, origin }: DeskMessageEvent): number | undefined {
    const expected = URL.parse(this.#url ?? '')?.origin;
    if (!source || !expected || expected === 'null' || expected !== origin) return undefined;
    for (const [number, frame] of this.#shown) if (frame.contentWindow === source) return number;
    return undefined;
  }

  #connected(number: number): void {
    if (number !== this.#state.frame.nonce) return;
    this.#options.relay.ready();
    this.#isConnected = true;
    this.#options.clock.clearTimeout(this.#watchdog);
    this.#set({ isCrowded: false });
    if (this.#isReplacing()) this.#commit();
    else this.#link.connected();
  }

  /** A new link comes up behind one that is well. */
  #isReplacing(): boolean {
    const { nonce, committed } = this.#state.frame;
    return this.#link.phase === 'ok' && nonce > committed;
  }

  #linkTo(link: DesktopLink): void {
    this.#link.reset();
    this.#url = safeDeskUrl(link.url);
    this.#isConnected = false;
  }

  async #renewBehind(): Promise<boolean> {
    // A renewed grant ends the stream of the old one.
    this.giveUpShown();
    const link = await this.#options.renewLink();
    if (!link) {
      this.keepShown();
      return false;
    }
    this.#url = safeDeskUrl(link.url);
    this.#addLayer();
    return true;
  }

  #layer(number: number): DeskLayer {
    return { number, url: this.#url ?? 'about:blank' };
  }

  #addLayer(): void {
    const { nonce, committed, layers } = this.#state.frame;
    const number = nonce + 1;
    const kept = layers.filter((layer) => layer.number <= committed);
    this.#isConnected = false;
    this.#set({ frame: { nonce: number, committed, layers: [...kept, this.#layer(number)] } });
  }

  #commit(): void {
    const { clock } = this.#options;
    const { nonce, layers } = this.#state.frame;
    this.#set({ frame: { nonce, committed: nonce, layers } });
    clock.clearTimeout(this.#leaving);
    this.#leaving = clock.setTimeout(() => this.#keepFrom(nonce), LEAVING_MS);
  }

  #keepFrom(number: number): void {
    const { nonce, committed, layers } = this.#state.frame;
    this.#set({
      frame: {
        nonce,
        committed: Math.max(committed, number),
        layers: layers.filter((layer) => layer.number >= number),
      },
    });
  }

  /**
   * Gets another link for a frame that has loaded and doesn't connect, as error pages do. After trouble
   * that goes on until the link is given up; otherwise it is done once.
   */
  #watch(): void {
    const { clock, relay } = this.#options;
    clock.clearTimeout(this.#watchdog);
    if (this.#isConnected) return;
    const { isCrowded } = this.#state;
    const hadTrouble = this.#link.phase !== 'ok' && !isCrowded;
    this.#watchdog = clock.setTimeout(
      () => {
        if (hadTrouble) {
          this.#link.notify('reauth');
        } else if (relay.pending()) {
          this.#watch();
        } else {
          this.#set({ isCrowded: true });
          this.#link.notify(isCrowded ? 'limited' : 'reauth');
        }
      },
      hadTrouble ? RELOAD_WATCHDOG_MS : CONNECT_WATCHDOG_MS,
    );
  }

  #set(change: Partial<DeskFramesState>): void {
    this.#state = { ...this.#state, ...change };
    this.#options.onChange(this.#state);
  }
}
