import type { PersistedEvent } from '@qd/contracts/events.ts';
import { SubagentViews } from '../../domain/subagents/subagents.ts';
import { TimelineDeriver } from '../../domain/rows/timelineDeriver.ts';
import { lookUp } from '../../lookUp.ts';
import type { Scheduler, TimerHandle } from '../../runtime.ts';
import type { AppStores } from '../../stores/index.ts';
import { setSessionRows } from '../../stores/rows.ts';
import { setSessionSubagents } from '../../stores/subagents.ts';

export interface DerivedViewsOptions {
  stores: Pick<AppStores, 'rows' | 'subagents'>;
  sessionId: string;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
  /** The session's whole log, in order. */
  readLog: () => readonly PersistedEvent[];
  /** The last event copied from the session that this one was forked from. */
  readForkSeq: () => number | undefined;
  /** Subagents that can't be shown keep nothing else from being shown. */
  onError: (error: unknown) => void;
}

/** Keeps a session's rows and subagents in the stores up to date with its log. */
export interface DerivedViews {
  /** Derives everything from the whole log. Throws when that fails, as `update` does. */
  rebuild: () => void;
  /** New events are in the log. `hasOlder`: some belong before what was derived so far. */
  update: (added: readonly PersistedEvent[], hasOlder: boolean) => void;
  /** Keeps the stores as they are until `release`, at most for the time. */
  hold: (ms: number) => void;
  release: () => void;
}

export function createDerivedViews(options: DerivedViewsOptions): DerivedViews {
  const { stores, sessionId, scheduler, readLog, readForkSeq, onError } = options;
  const subagents = new SubagentViews(lookUp(stores.subagents.getState().bySession, sessionId));
  let forkLastSeq = readForkSeq();
  let deriver = new TimelineDeriver({ forkLastSeq });
  let holdTimer: TimerHandle | undefined;
  let hasUnpublished = false;

  function rebuild(): void {
    forkLastSeq = readForkSeq();
    deriver = new TimelineDeriver({ forkLastSeq });
    deriver.append(readLog());
    publish();
  }

  function update(added: readonly PersistedEvent[], hasOlder: boolean): void {
    const firstSeq = added[0]?.seq ?? Infinity;
    if (hasOlder || firstSeq <= deriver.maxSeq || readForkSeq() !== forkLastSeq) {
      rebuild();
    } else if (added.length > 0) {
      deriver.append(added);
      publish();
    }
  }

  function publish(): void {
    if (holdTimer) {
      hasUnpublished = true;
      return;
    }
    setSessionRows(stores.rows, sessionId, deriver.rows());
    try {
      const hasChanged = subagents.update(deriver.blocks);
      if (hasChanged) setSessionSubagents(stores.subagents, sessionId, subagents.result);
    } catch (error) {
      onError(error);
    }
  }

  function release(): void {
    if (!holdTimer) return;
    scheduler.clearTimeout(holdTimer);
    holdTimer = undefined;
    if (!hasUnpublished) return;
    hasUnpublished = false;
    try {
      publish();
    } catch (error) {
      onError(error); // from a listener; the store has the rows
    }
  }

  return {
    rebuild,
    update,
    hold(ms) {
      if (ms > 0) holdTimer = scheduler.setTimeout(release, ms);
    },
    release,
  };
}
