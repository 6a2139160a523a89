import type { FrameHandle, Scheduler, TimerHandle } from '../runtime.ts';

export interface FrameBatcherOptions<Item> {
  /** A hidden page gets no frames: the longest that an item then waits. 0 for no limit. */
  maxDelayMs?: number;
  /** `flush` failed. The items are not tried again. */
  onError?: (error: unknown, items: readonly Item[]) => void;
}

/** Collects items and hands them on together, once per display frame. */
export class FrameBatcher<Item> {
  readonly #scheduler: Omit<Scheduler, 'now' | 'idle' | 'cancelIdle'>;
  readonly #flush: (items: readonly Item[]) => void;
  readonly #options: FrameBatcherOptions<Item>;
  #items: Item[] = [];
  #frame: FrameHandle | undefined;
  #timer: TimerHandle | undefined;
  #isDisposed = false;

  constructor(
    scheduler: Omit<Scheduler, 'now' | 'idle' | 'cancelIdle'>,
    flush: (items: readonly Item[]) => void,
    options: FrameBatcherOptions<Item> = {},
  ) {
    this.#scheduler = scheduler;
    this.#flush = flush;
    this.#options = options;
  }

  /** How many items wait. */
  get size(): number {
    return this.#items.length;
  }

  push(item: Item): void {
    if (this.#isDisposed) return;
    this.#items.push(item);
    const { maxDelayMs = 1000 } = this.#options;
    const flush = () => this.flushNow();
    this.#frame ??= this.#scheduler.frame(flush);
    if (maxDelayMs > 0) this.#timer ??= this.#scheduler.setTimeout(flush, maxDelayMs);
  }

  flushNow(): void {
    this.#cancel();
    if (this.#items.length === 0) return;
    const items = this.#items;
    this.#items = [];
    try {
      this.#flush(items);
    } catch (error) {
      this.#options.onError?.(error, items);
    }
  }

  /** Drops what waits and takes nothing more. */
  dispose(): void {
    this.#cancel();
    this.#items = [];
    this.#isDisposed = true;
  }

  #cancel(): void {
    this.#scheduler.cancelFrame(this.#frame);
    this.#scheduler.clearTimeout(this.#timer);
    this.#frame = undefined;
    this.#timer = undefined;
  }
}
