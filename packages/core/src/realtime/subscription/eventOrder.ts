import type { PersistedEvent } from '@qd/contracts/events.ts';

export interface EventOrderOptions {
  /** The highest seq that the receiver has already. */
  lastSeq: number;
  deliver: (event: PersistedEvent, backfill: boolean) => void;
  /** Asked before each delivery, because the receiver may leave while it is called. */
  isStopped: () => boolean;
}

/**
 * Turns events that come in any order, repeatedly and with holes into one rising sequence. An event
 * behind a hole is held until the hole is filled or given up.
 */
export interface EventOrder {
  /** The highest seq delivered. */
  readonly lastSeq: number;
  readonly isHolding: boolean;
  /** Takes events in; those delivered already are dropped. */
  add: (events: readonly PersistedEvent[]) => void;
  /** Delivers up to the next hole and returns how many. */
  release: (backfill: boolean) => number;
  /** Delivers a history window up to `topSeq`; what it leaves out does not exist. */
  releaseWindow: (events: readonly PersistedEvent[], topSeq: number) => number;
  /** Gives up the hole before the first held event. */
  skipHole: () => { from: number; to: number };
}

export function createEventOrder(options: EventOrderOptions): EventOrder {
  const { deliver, isStopped } = options;
  let { lastSeq } = options;
  const held = new Map<number, PersistedEvent>();

  function release(backfill: boolean): number {
    let count = 0;
    for (let event = held.get(lastSeq + 1); event; event = held.get(lastSeq + 1)) {
      if (isStopped()) break;
      held.delete(event.seq);
      lastSeq = event.seq;
      count += 1;
      deliver(event, backfill);
    }
    return count;
  }

  function releaseWindow(events: readonly PersistedEvent[], topSeq: number): number {
    let count = 0;
    for (const event of events) {
      if (isStopped()) return count;
      if (event.seq <= lastSeq) continue;
      lastSeq = event.seq;
      count += 1;
      deliver(event, true);
    }
    lastSeq = Math.max(lastSeq, topSeq);
    for (const seq of held.keys()) if (seq <= lastSeq) held.delete(seq);
    return count + release(true);
  }

  return {
    get lastSeq() {
      return lastSeq;
    },
    get isHolding() {
      return held.size > 0;
    },
    add(events) {
      for (const event of events) if (event.seq > lastSeq) held.set(event.seq, event);
    },
    release,
    releaseWindow,
    skipHole() {
      const from = lastSeq + 1;
      let firstHeld = Infinity;
      for (const seq of held.keys()) firstHeld = Math.min(firstHeld, seq);
      lastSeq = firstHeld - 1;
      return { from, to: lastSeq };
    },
  };
}
