import type { Scheduler, TimerHandle } from '@qd/core/runtime.ts';

export type FrameLinkPhase = 'ok' | 'reconnecting' | 'failed' | 'limited';

/** What the desktop's page has to complain about. */
export type FrameTrouble = 'unavailable' | 'reauth' | 'limited';

export interface FrameLinkOptions {
  clock: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  onPhase: (phase: FrameLinkPhase) => void;
  /** Loads the same address in a new frame. */
  onReload: () => void;
  /** Loads another address in a new frame. Resolves to false when there is none to be had. */
  onReauth: () => Promise<boolean>;
  /** The new frame has connected and stayed quiet: it takes the old one's place. */
  onCommit: () => void;
  giveUpMs?: number;
  recoverMs?: number;
}

/** The pause before a reload. It doubles, up to the longest. */
const FIRST_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 5_000;
const GIVE_UP_MS = 30_000;
/** This long a frame that has connected has to be free of trouble. */
const RECOVER_MS = 3_000;

/**
 * Keeps the page in a frame working, by loading it again behind the one in view.
 *
 *   ok ── trouble ──→ reconnecting ── connected, 3 s quiet ──→ ok
 *    └── limited ─┐       │ └── 30 s over ──→ failed ── retry, connected ──→ reconnecting
 *                 └→ limited ── retry, connected ──→ reconnecting
 */
export class FrameLink {
  readonly #options: FrameLinkOptions;
  #phase: FrameLinkPhase = 'ok';
  /** Of the trouble that is being dealt with; undefined as long as all is well. */
  #episode: Episode | undefined;

  constructor(options: FrameLinkOptions) {
    this.#options = options;
  }

  get phase(): FrameLinkPhase {
    return this.#phase;
  }

  notify(trouble: FrameTrouble): void {
    if (trouble === 'limited') {
      this.#end('limited');
      return;
    }
    if (this.#phase === 'failed' || this.#phase === 'limited') return;
    const episode = this.#episode ?? this.#begin();
    this.#cancel(episode, 'quiet');
    if (trouble === 'reauth') episode.needsNewLink = true;
    this.#scheduleReload(episode);
  }

  /** The newest frame shows the desktop, however late. */
  connected(): void {
    if (this.#phase === 'ok') return;
    const episode = this.#episode ?? this.#begin();
    this.#cancel(episode, 'reload');
    this.#cancel(episode, 'quiet');
    this.#start(episode, 'quiet', this.#options.recoverMs ?? RECOVER_MS, () => this.#recover());
  }

  /** The user asks for another try. */
  retry(): void {
    if (this.#phase !== 'failed' && this.#phase !== 'limited') return;
    const episode = this.#begin();
    episode.attempt = 1;
    this.#start(episode, 'reload', 0, () => this.#options.onReload());
  }

  /** There is another frame, or none any more: what troubled the old one is over. */
  reset(): void {
    this.#end('ok');
  }

  #begin(): Episode {
    this.#end('reconnecting');
    const episode: Episode = { attempt: 0, needsNewLink: false, timers: {} };
    this.#episode = episode;
    this.#start(episode, 'giveUp', this.#options.giveUpMs ?? GIVE_UP_MS, () => {
      if (episode.timers.quiet) this.#recover();
      else this.#end('failed');
    });
    return episode;
  }

  #recover(): void {
    this.#end('ok');
    this.#options.onCommit();
  }

  #end(phase: FrameLinkPhase): void {
    const episode = this.#episode;
    this.#episode = undefined;
    if (episode) for (const timer of TIMERS) this.#cancel(episode, timer);
    if (this.#phase === phase) return;
    this.#phase = phase;
    this.#options.onPhase(phase);
  }

  #scheduleReload(episode: Episode): void {
    if (episode.timers.reload) return;
    const pauseMs = Math.min(FIRST_PAUSE_MS * 2 ** episode.attempt, LONGEST_PAUSE_MS);
    const delayMs = episode.needsNewLink && episode.attempt === 0 ? 0 : pauseMs;
    episode.attempt += 1;
    this.#start(episode, 'reload', delayMs, () => void this.#reload(episode));
  }

  async #reload(episode: Episode): Promise<void> {
    if (!episode.needsNewLink) {
      this.#options.onReload();
      return;
    }
    episode.needsNewLink = false;
    const hasLink = await this.#options.onReauth().catch(() => false);
    if (!hasLink && this.#episode === episode) this.#scheduleReload(episode);
  }

  #start(episode: Episode, timer: EpisodeTimer, delayMs: number, run: () => void): void {
    episode.timers[timer] = this.#options.clock.setTimeout(() => {
      episode.timers[timer] = undefined;
      run();
    }, delayMs);
  }

  #cancel(episode: Episode, timer: EpisodeTimer): void {
    this.#options.clock.clearTimeout(episode.timers[timer]);
    episode.timers[timer] = undefined;
  }
}

const TIMERS = ['reload', 'quiet', 'giveUp'] as const;
type EpisodeTimer = (typeof TIMERS)[number];

interface Episode {
  /** How many reloads it has had. */
  attempt: number;
  /** The next reload needs another address first. */
  needsNewLink: boolean;
  timers: Partial<Record<EpisodeTimer, TimerHandle | undefined>>;
}
