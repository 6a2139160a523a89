import type { Session } from '@qd/contracts/session.ts';
import type { SessionsStore } from '@qd/core/stores/sessions.ts';
import type { SeenMarks } from './seenMarks.ts';

export interface KnownSessionsOptions {
  sessions: SessionsStore;
  marks: Pick<SeenMarks, 'meet' | 'assumeRead'>;
  /** Hears once of each session that was deleted, here or elsewhere. */
  onDeleted: (sessionId: string) => void;
}

/**
 * The sessions that belong into the sidebar. Their records live in the app's own store, which holds
 * others as well.
 */
export function createKnownSessions({ sessions, marks, onDeleted }: KnownSessionsOptions) {
  /** With the load during which each was heard of last. */
  const known = new Map<string, number>();
  let load = 0;

  function remove(sessionId: string): void {
    known.delete(sessionId);
    if (sessions.getState().removed.has(sessionId)) return;
    sessions.removeSession(sessionId);
    onDeleted(sessionId);
  }

  /** Lists sessions whose records are in the store. */
  function add(listed: readonly Session[]): void {
    const { removed } = sessions.getState();
    for (const session of listed) {
      if (removed.has(session.session_id)) continue;
      known.set(session.session_id, load);
      marks.meet(session);
    }
  }

  return {
    ids: () => known.keys(),
    has: (sessionId: string) => known.has(sessionId),

    records(): Session[] {
      const { byId } = sessions.getState();
      const records: Session[] = [];
      for (const id of known.keys()) {
        const record = byId.get(id);
        if (record) records.push(record);
      }
      return records;
    },

    /** For good: older news of it may still be on their way. */
    remove,

    add,

    /** Takes in records of the service, but none that is older than what is held. */
    ingest(records: readonly Session[]): void {
      const [gone = [], there = []] = [true, false].map((isGone) =>
        records.filter(({ state }) => (state === 'deleted') === isGone),
      );
      for (const { session_id } of gone) remove(session_id);
      add(there);
      sessions.upsertSessions(there);
    },

    /**
     * Call when a load begins. With all of its answers, the returned function forgets what was known
     * before and is in none of them.
     */
    beginLoad(): () => void {
      load += 1;
      const begun = load;
      return () => {
        for (const [id, heardOf] of known) if (heardOf < begun) known.delete(id);
      };
    },
  };
}

export type KnownSessions = ReturnType<typeof createKnownSessions>;
